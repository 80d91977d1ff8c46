/** The note that says how texts in the user's name are written. */
export interface ReplyStyle {
  text: string
  /** Where the user writes an own note, also while there is none. */
  path: string
  custom: boolean
}
