const COLUMNS = 2

const STEPS = new Map([
  ['ArrowLeft', -1],
  ['ArrowRight', 1],
  ['ArrowUp', -COLUMNS],
  ['ArrowDown', COLUMNS],
])

export function cursorStep(key: string): number {
  return STEPS.get(key) ?? 0
}

/**
 * Where a step leads from the card at `now`; it may lie beside the list. `lead`: the first card has
 * a line of its own.
 */
export function moveCursor(now: number, step: number, lead: boolean): number {
  if (!lead) return now + step
  if (now === 0) return step > 0 ? 1 : 0
  return step === -COLUMNS && now <= COLUMNS ? 0 : now + step
}
