const READ_ONLY = 'Read,Grep,Glob'
const SECOND = 1000

/**
 * Every kind of run that the application starts beside the sessions. Where a row names no model, the
 * caller or the command line does. Streamed runs have no time limit: they are shown as they write.
 */
export const SIDE_AI = {
  cardSummary: { model: 'haiku' },
  specPage: { tools: READ_ONLY, timeoutMs: 900 * SECOND },
  specRewrite: { timeoutMs: 300 * SECOND },
  conciergeRoute: { model: 'haiku', timeoutMs: 60 * SECOND },
  workStatus: { model: 'haiku', timeoutMs: 120 * SECOND },
  aiReview: { tools: READ_ONLY },
  compose: { model: 'sonnet', timeoutMs: 50 * SECOND },
  organizeInstructions: { timeoutMs: 300 * SECOND },
  repoSetupDraft: { tools: READ_ONLY, timeoutMs: 300 * SECOND },
  questionBrief: { model: 'sonnet' },
  prBrief: { model: 'sonnet' },
  prAsk: { model: 'sonnet' },
} as const satisfies Record<string, SideAi>

interface SideAi {
  model?: string
  /** None without it. */
  tools?: string
  timeoutMs?: number
}

type Rows = typeof SIDE_AI
type WithModel = { [Id in keyof Rows]: Rows[Id] extends { model: string } ? Id : never }[keyof Rows]

export function sideAiModel(id: WithModel): string {
  return SIDE_AI[id].model
}
