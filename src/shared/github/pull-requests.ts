export interface CiCheck {
  name: string
  state: 'pending' | 'success' | 'failure'
}

/** The watch over the checks of a session's pull request. */
export interface CiWatch {
  pr: number
  verdict: 'pending' | 'red'
  /** Names of the failed checks; empty while pending. */
  failed: string[]
  /** When the wait began (epoch ms); only while pending. */
  since?: number
  checks?: CiCheck[]
}

export interface PrListRow {
  number: number
  title: string
  state: 'merged' | 'closed' | 'draft' | 'open'
  url: string
}
