/** One measurement: the application's work beside the bare work it can't do without. */
export interface BenchRow {
  name: string
  /** The largest ratio that is still good. */
  aim?: number
  prepare(): Promise<{
    /** Each is timed as a whole, unless it answers the milliseconds itself. */
    ours(): Promise<unknown>
    bare(): Promise<unknown>
    dispose?(): unknown
  }>
}
