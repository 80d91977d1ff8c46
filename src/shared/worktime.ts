/** A stretch of time in which a session's AI worked. Times are epoch milliseconds. */
export interface WorktimeSpan {
  id: string
  sessionId: string
  repo: string
  start: number
  end: number
  source: 'live' | 'import'
}
