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

/** An unresolved thread of a review, known by its first comment. */
export interface ReviewThread {
  id: string
  path: string
  /** Null when it is about the whole file. */
  line: number | null
  author: string
  body: string
  /** Written by the application's own reviewer. */
  ai: boolean
}
