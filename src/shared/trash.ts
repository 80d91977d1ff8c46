import type { SessionRecord } from './session/record'

/** In days. */
export const TRASH_RETENTIONS = [3, 7, 30] as const

/** Null: nothing is deleted by itself. */
export type TrashRetention = (typeof TRASH_RETENTIONS)[number] | null

/** Marks the entries of a group that was thrown away as one. */
export interface TrashBundleRef {
  id: string
  groupId: string
  name: string
  /** Null for a group that was no team. */
  managerId: string | null
}

/** A stored row of the trash. */
export interface TrashEntry {
  record: SessionRecord
  trashedAt: string
  heading: string
  /** The branch that the worktree was on; a restore makes it again from there. */
  branch: string | null
  /** The branch that goes when the entry is deleted for good. */
  purgeBranch: string | null
  manager?: true
  bundle?: TrashBundleRef
}

export type TrashWork = 'restoring' | 'purging'

export interface TrashItem {
  sessionId: string
  heading: string
  titled: boolean
  repo: string
  branch: string | null
  preview: { firstRequest: string | null; lastReply: string | null }
  trashedAt: string
  /** It never ran. */
  pending: boolean
  busy: TrashWork | null
  failure: string | null
}

export interface TrashBundle {
  bundleId: string
  name: string
  repo: string
  trashedAt: string
  team: boolean
  managerId: string | null
  members: TrashItem[]
  busy: TrashWork | null
  failure: string | null
}

export interface TrashSnapshot {
  /** Newest first. */
  items: (TrashItem | TrashBundle)[]
  retention: TrashRetention
}
