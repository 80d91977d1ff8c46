/** What the window may ask of a new session. What carries nothing is left out. */
export interface LaunchOptions {
  title?: string
  groupId?: string
  /** Make only a box that the user runs later. */
  pending?: true
  concierge?: true
  /** Without "origin/"; the repository's default branch when absent. */
  baseBranch?: string
  /** Begin on the clone's own branch of that name, with what was never pushed. */
  localBase?: true
  /** The repository runs on this AI account once the session starts; on its own when absent. */
  accountId?: string
}

/** What a session begins on. */
export type BaseOptions = Pick<LaunchOptions, 'baseBranch' | 'localBase'>

export type TeamLaunchOptions = Pick<LaunchOptions, 'title' | 'accountId'> & BaseOptions

export interface LaunchInput extends BaseOptions {
  repoPath: string
  name?: string
  title?: string
  /** Answer as soon as the session exists, without waiting for its process. */
  background?: boolean
  groupId?: string
  asMember?: boolean
  asManager?: boolean
  pending?: boolean
  concierge?: boolean
  model?: string
  accountId?: string
}

export type LaunchResult =
  | { ok: true; sessionId: string }
  /** `blockedAccountId`: the account that refused, so that the window can offer its settings. */
  | { ok: false; reason: string; blockedAccountId?: string }

export type DisposeResult = { removed: true } | { removed: false; reason?: string }

export interface ResumeStoppedResult {
  sent: string[]
  failed: { id: string; reason: string }[]
}
