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

/** Of rows as `gh` gives them; a draft is open too. */
export function newestOpenPr(prs: { number: number; state: string }[]): number | null {
  const open = prs.filter(pr => pr.state === 'OPEN').map(pr => pr.number)
  return open.length > 0 ? Math.max(...open) : null
}
