/** How far a streamed side run is; it only moves forward. */
export type RunStage = 'starting' | 'reading' | 'thinking' | 'writing'

/** The explainer of a question card: how the question came up and what each choice means. */
export interface QuestionBrief {
  history: string
  questions: {
    terms: { term: string; meaning: string }[]
    options: {
      label: string
      effect: string
      pros: string[]
      cons: string[]
      fit: string
      recommended: boolean
    }[]
    reason: string
    reversible: boolean
    reversibleNote: string
  }[]
}

/** A value that is still being written: any part of it may be missing. */
export type Partly<T> = T extends (infer Item)[]
  ? Partly<Item>[]
  : T extends object
    ? { [K in keyof T]?: Partly<T[K]> }
    : T

export type BriefState = 'making' | 'ready' | 'failed'

export interface BriefThread {
  turns: { role: 'user' | 'assistant'; text: string }[]
  answering: boolean
  askedAt: number | null
  stage: RunStage | null
}

export interface BriefView {
  requestId: string
  title: string
  tabs: { header: string; question: string; options: string[] }[]
  state: BriefState
  stage: RunStage
  startedAt: number
  /** Complete only when `state` is "ready". */
  brief: Partly<QuestionBrief>
  /** One for each tab. */
  threads: BriefThread[]
  error: string | null
}

/** What a card shows of the explainer of its newest open question. */
export interface BriefMark {
  requestId: string
  state: BriefState
}
