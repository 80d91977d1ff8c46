/**
 * The rows of a list as they stood when the pointer came to them: whoever is about
 * to press it must not meet another row's. New ones come last. `stays`: rows that hold their place
 * even when nothing is left of them.
 */
export function inHeldOrder(
  now: string[],
  held: string[] | null,
  stays: (key: string) => boolean = () => false,
): string[] {
  if (held === null) return now
  const present = new Set(now)
  const known = new Set(held)
  return [
    ...held.filter(key => present.has(key) || stays(key)),
    ...now.filter(key => !known.has(key) && !stays(key)),
  ]
}
