import type { Refusal } from '../result'

/** What a new worktree of a repository gets before its session starts to work. */
export interface RepoSetup {
  /** Paths copied from the main clone. */
  files: string[]
  /** Run one after another in the new worktree. */
  commands: string[]
}

export const EMPTY_REPO_SETUP: Readonly<RepoSetup> = { files: [], commands: [] }

export interface RepoSetupProgress {
  /** From 1, over the files and then the commands. */
  index: number
  total: number
  target: string
  /** Last readable output of the running command. */
  line: string | null
}

export type RepoSetupDraftResult = { ok: true; setup: RepoSetup; notes: string[] } | Refusal
