import { asName, asRecord, asWhole, isOneOf } from '../read'

const KNOWN = ['MERGEABLE', 'CONFLICTING'] as const

/** A pull request that its team goes on watching after the member's report. */
export interface PrWatch {
  repoPath: string
  pr: number
  base: string
  groupId: string
  memberId: string
  /** As GitHub last knew it; null before that. */
  mergeable: (typeof KNOWN)[number] | null
  /** The reviews and threads that the manager knows of; null before the first look. */
  seen: string[] | null
}

export function readStoredWatch(value: unknown): PrWatch | null {
  const stored = asRecord(value)
  const [repoPath, base] = [asName(stored.repoPath), asName(stored.base)]
  const [groupId, memberId] = [asName(stored.groupId), asName(stored.memberId)]
  const pr = asWhole(stored.pr, 1)
  if (!repoPath || !base || !groupId || !memberId || pr === null) return null
  return {
    repoPath,
    pr,
    base,
    groupId,
    memberId,
    mergeable: isOneOf(KNOWN, stored.mergeable) ? stored.mergeable : null,
    seen: Array.isArray(stored.seen) ? stored.seen.flatMap(id => asName(id) ?? []) : null,
  }
}
