import { t } from '../../shared/i18n'
import { repoLabel } from '../../shared/repos'
import type { SessionRecord } from '../../shared/session/record'
import type {
  TrashBundle,
  TrashBundleRef,
  TrashEntry,
  TrashItem,
  TrashPreview,
  TrashWork,
} from '../../shared/trash'

/** What the window is told of a row beside its entry. Row ids are session ids or bundle ids. */
interface TrashMarks {
  previews: ReadonlyMap<string, TrashPreview>
  busy: ReadonlyMap<string, TrashWork>
  failures: ReadonlyMap<string, string>
}

/** One row for each session, and one for each group that was thrown away as a whole. */
export function toTrashRows(entries: TrashEntry[], marks: TrashMarks): (TrashItem | TrashBundle)[] {
  const singles: TrashItem[] = []
  const bundles = new Map<string, { ref: TrashBundleRef; members: TrashItem[] }>()
  for (const entry of entries) {
    const item = toItem(entry, marks)
    if (!entry.bundle) {
      singles.push(item)
      continue
    }
    const bundle = bundles.get(entry.bundle.id)
    if (bundle) bundle.members.push(item)
    else bundles.set(entry.bundle.id, { ref: entry.bundle, members: [item] })
  }
  const rows = [...singles, ...[...bundles.values()].map(bundle => toBundle(bundle, marks))]
  return rows.sort((a, b) => compare(b.trashedAt, a.trashedAt))
}

function toItem(
  { record, heading, branch, trashedAt, keepsFolder }: TrashEntry,
  { previews, busy, failures }: TrashMarks,
): TrashItem {
  const { id, title, repoPath, state } = record
  return {
    sessionId: id,
    heading,
    titled: Boolean(title?.trim()),
    repo: repoLabel(repoPath),
    repoPath,
    branch,
    preview: previews.get(id) ?? { firstRequest: null, lastReply: null },
    trashedAt,
    ...(keepsFolder && { keepsFolder }),
    pending: state === 'pending',
    busy: busy.get(id) ?? null,
    failure: failures.get(id) ?? null,
  }
}

function toBundle(
  { ref, members }: { ref: TrashBundleRef; members: TrashItem[] },
  { busy, failures }: TrashMarks,
): TrashBundle {
  return {
    bundleId: ref.id,
    name: ref.name,
    repo: members[0]!.repo,
    trashedAt: members.map(({ trashedAt }) => trashedAt).sort(compare)[0]!,
    team: ref.managerId !== null,
    managerId: ref.managerId,
    members,
    busy: busy.get(ref.id) ?? null,
    failure: failures.get(ref.id) ?? null,
  }
}

/** ISO times in their order as texts. */
function compare(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}

/** The record of a session that comes back: nothing of it runs, and it comes first in the list. */
export function restoredRecord(
  { keptBranch, ...record }: SessionRecord,
  groupExists: (groupId: string) => boolean,
  now: string,
): SessionRecord {
  const { conciergeRun: run, groupId } = record
  return {
    ...record,
    state: record.state === 'pending' ? 'pending' : 'dormant',
    groupId: groupId !== null && groupExists(groupId) ? groupId : null,
    // The run ends but stays on record: its work was approved.
    conciergeRun: run?.phase
      ? { ...run, phase: null, result: 'stopped', stopDetail: t.autopilot.trashed, endedAt: now }
      : run,
    updatedAt: now,
  }
}
