/**
 * One thing that a day costs, counted and not timed: such a number is the same on every machine. A file
 * `bench/<name>.counts.ts` exports them as `counts`.
 */
export interface CountRow {
  /** What is counted, with its unit: "points of GitHub an hour with 12 pull requests". */
  name: string
  /** The most that is still good. */
  aim?: number
  count(): Promise<number>
}
