/** Sizes come from the window's layout and may be unusable. */
export interface TerminalOpenOptions {
  cols: number
  rows: number
  /** Start a new shell although one has ended. */
  force?: boolean
}

export interface TerminalView {
  state: 'idle' | 'running' | 'exited'
  notice: string | null
}
