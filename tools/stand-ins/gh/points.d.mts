/** What GitHub takes from an account's points for a call of `gh`, by its published formula. */
export function pointsOf(args: string[]): number
