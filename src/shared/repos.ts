import { twoDigits } from './numbers'

export interface RepoEntry {
  label: string
  path: string
}

export interface RepoList {
  entries: RepoEntry[]
  /** Says that the search stopped early. */
  notice: string | null
}

export interface BranchList {
  branches: string[]
  /** `origin` didn't answer: these are the branches known from before. */
  stale: boolean
}

/** A branch whose newest commits are only in the clone. */
export interface UnpushedBase {
  branch: string
  /** How many `origin`'s branch of that name lacks. */
  commits: number
  /** A session begins on it where nobody chooses a branch. */
  isDefault: boolean
}

/** Who merges a finished pull request of an automatic run: the application or the user. */
export type MergeBy = 'host' | 'human'

/** How a repository is named on the screen: the last two segments of its path. */
export function repoLabel(repoPath: string): string {
  return repoPath.split('/').filter(Boolean).slice(-2).join('/')
}

/** Its short name: the last segment of the label. */
export function repoName(label: string): string {
  return label.split('/').findLast(Boolean) ?? label
}

/** Names a session that nobody named, by the local time of its start: "1230-094512". */
export function defaultSessionName(now: Date): string {
  const date = twoDigits(now.getMonth() + 1) + twoDigits(now.getDate())
  return `${date}-${twoDigits(now.getHours())}${twoDigits(now.getMinutes())}${twoDigits(now.getSeconds())}`
}
