import { withoutAgreement } from './concierge/agreement'
import { asRecord, isOneOf } from './read'
import type { ChatItem } from './session/chat-item'
import { gistOf } from './session/heading'
import type { History } from './session/history'
import { normalizeRecord, type SessionRecord } from './session/record'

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
  /** Where it stood: somebody may tidy it away. Older rows don't tell. */
  tip?: string
  /** The worktree itself waits in its place, as its clone doesn't know it. */
  keepsFolder?: true
  /** The branch that goes when the entry is deleted for good. */
  purgeBranch: string | null
  /** Where that branch stood; older rows don't tell. */
  purgeTip?: string
  manager?: true
  bundle?: TrashBundleRef
}

export type TrashWork = 'restoring' | 'purging'

export interface TrashPreview {
  firstRequest: string | null
  lastReply: string | null
}

export interface TrashItem {
  sessionId: string
  heading: string
  titled: boolean
  repo: string
  /** What the links in its conversation belong to. */
  repoPath: string
  branch: string | null
  preview: TrashPreview
  trashedAt: string
  /** Its files wait here, too: its clone is gone, and nothing else may have them. */
  keepsFolder?: true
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

const DAY_MS = 86_400_000
/** Every row crosses to the window after every change. */
const PREVIEW_MAX = 400

export function isTrashRetention(value: unknown): value is TrashRetention {
  return value === null || isOneOf(TRASH_RETENTIONS, value)
}

/** In epoch milliseconds; null when the row stays until somebody deletes it. */
export function expiresAt(trashedAt: string, retention: TrashRetention): number | null {
  const since = Date.parse(trashedAt)
  return retention === null || Number.isNaN(since) ? null : since + retention * DAY_MS
}

export function isTrashExpired(trashedAt: string, retention: TrashRetention, now: number): boolean {
  const end = expiresAt(trashedAt, retention)
  return end !== null && now >= end
}

/** Never below 1: an expired row waits for the next sweep. */
export function trashDaysLeft(
  trashedAt: string,
  retention: TrashRetention,
  now: number,
): number | null {
  const end = expiresAt(trashedAt, retention)
  return end === null ? null : Math.max(1, Math.ceil((end - now) / DAY_MS))
}

/** What a session was asked first and answered last. */
export function trashPreviewOf({ snapshot, assignment }: History): TrashPreview {
  return {
    firstRequest: clip(snapshot.firstRequest ?? assignment),
    lastReply: clip(withoutAgreement(snapshot.lastAssistantText)),
  }
}

/** A session that never ran has only its held instructions. */
export function pendingPreviewOf(firstNote: string | null): TrashPreview {
  return { firstRequest: clip(firstNote), lastReply: null }
}

function clip(text: string | null): string | null {
  return gistOf(text ?? '', PREVIEW_MAX) || null
}

/** Nobody can answer a session in the trash, so its open requests show as ended. */
export function readOnlyChat(items: ChatItem[]): ChatItem[] {
  return items.map(item =>
    (item.kind === 'question' || item.kind === 'permission') && item.resolution === null
      ? { ...item, resolution: 'stale' }
      : item,
  )
}

export function isTrashBundle(row: TrashItem | TrashBundle): row is TrashBundle {
  return 'bundleId' in row
}

/** What the operations on a row take. */
export function trashRowId(row: TrashItem | TrashBundle): string {
  return isTrashBundle(row) ? row.bundleId : row.sessionId
}

/** A stored row, or null when it could be neither shown nor restored. */
export function readTrashEntry(value: unknown): TrashEntry | null {
  const { bundle, tip, purgeTip, keepsFolder, ...stored } = asRecord(value)
  const { id, repoPath } = asRecord(stored.record)
  const texts = [id, repoPath, stored.trashedAt, stored.heading]
  const branches = [stored.branch, stored.purgeBranch]
  if (!texts.every(isText) || !branches.every(isTextOrNull)) return null
  return {
    ...(stored as unknown as TrashEntry),
    record: normalizeRecord(stored.record),
    ...(typeof tip === 'string' && { tip }),
    ...(typeof purgeTip === 'string' && { purgeTip }),
    ...(keepsFolder === true && { keepsFolder }),
    ...(usableBundle(bundle) && { bundle }),
  }
}

function usableBundle(value: unknown): value is TrashBundleRef {
  const { id, groupId, name, managerId } = asRecord(value)
  return [id, groupId, name].every(isText) && isTextOrNull(managerId)
}

const isText = (value: unknown) => typeof value === 'string'
const isTextOrNull = (value: unknown) => value === null || isText(value)
