export const MEMBER_LIMIT = { min: 1, max: 20, usual: 10 } as const

export function isMemberLimit(value: unknown): value is number {
  const { min, max } = MEMBER_LIMIT
  return Number.isInteger(value) && (value as number) >= min && (value as number) <= max
}

/** How many members a team may have, from the stored text. */
export function memberLimitOf(stored: string | null): number {
  const limit = /^\d+$/.test(stored ?? '') ? Number(stored) : null
  return isMemberLimit(limit) ? limit : MEMBER_LIMIT.usual
}
