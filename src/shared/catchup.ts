/** A page that a side run wrote about a session and that is kept in its worktree. */
export interface CatchupEntry {
  /** Its file name, which is also when it was made. */
  file: string
  kind: 'spec' | 'catchup'
  title: string
  /** What the page is for; empty when it doesn't say. */
  intent: string
}

/** What a page posts to whoever shows it when one of its links is pressed. */
export const LINK_MESSAGE = 'vantrel:link'
