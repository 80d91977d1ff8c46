/**
 * Calls a hook of a feature. Its mistake must neither leave the session standing in the middle of a
 * step nor keep the news from those behind it.
 */
export function tell<T>(what: string, hook: () => T): T | undefined {
  try {
    return hook()
  } catch (error) {
    console.error(`A feature failed on hearing of ${what}`, error)
    return undefined
  }
}
