import type { WritePhase } from './pr-brief'

export interface PrAskTurn {
  question: string
  answer: string
  state: 'answering' | 'done' | 'failed'
  error: string | null
  phases?: WritePhase[]
}

export interface PrAskView {
  key: string
  /** Who answers: the session that made it, live or from the trash, or a fresh reader. */
  source: 'session' | 'trash' | 'pr' | null
  headOid: string
  turns: PrAskTurn[]
}
