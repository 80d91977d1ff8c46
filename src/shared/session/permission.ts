/** The user's answer to a permission card. */
export interface PermissionDecision {
  allow: boolean
  /** The reason given with a denial. */
  message?: string
  updatedInput?: unknown
}

/** From the question's text to the chosen answer. */
export type QuestionAnswers = Record<string, string>
