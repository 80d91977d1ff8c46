/** A page that a side run wrote about a session and that is kept in its worktree. */
export interface CatchupEntry {
  /** Its file name, which is also when it was made. */
  file: string
  kind: 'spec'
  title: string
  /** What the page is for; empty when it doesn't say. */
  intent: string
}

/** Within the worktree. */
export const CATCHUP_FOLDER = '.vantrel'

/** Where a session finds the page, from its worktree on. */
export function specPathOf(file: string): string {
  return `${CATCHUP_FOLDER}/${file}`
}

/** Of pages with the newest first. */
export function latestSpec(pages: CatchupEntry[]): CatchupEntry | null {
  return pages.find(({ kind }) => kind === 'spec') ?? null
}
