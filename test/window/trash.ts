import type { TrashBundle, TrashItem } from '../../src/shared/trash'

const HOUR = 3_600_000

/** A session in the trash, thrown away an hour ago. */
export function makeTrashItem(fields: Partial<TrashItem> = {}): TrashItem {
  return {
    sessionId: 'gone',
    heading: 'Old import job',
    titled: true,
    repo: 'acme/shop',
    repoPath: '/home/sample/code/acme/shop',
    branch: 'quorl/old-import',
    preview: { firstRequest: null, lastReply: null },
    trashedAt: new Date(Date.now() - HOUR).toISOString(),
    pending: false,
    busy: null,
    failure: null,
    ...fields,
  }
}

/** A group of so many sessions, which went together. */
export function makeTrashBundle(
  members: Partial<TrashItem>[],
  fields: Partial<TrashBundle> = {},
): TrashBundle {
  const trashedAt = new Date(Date.now() - 50 * HOUR).toISOString()
  return {
    bundleId: 'bundle',
    name: 'Spring labels',
    repo: 'acme/tea-labels',
    trashedAt,
    team: false,
    managerId: null,
    members: members.map((member, at) =>
      makeTrashItem({ sessionId: `member-${at}`, trashedAt, ...member }),
    ),
    busy: null,
    failure: null,
    ...fields,
  }
}
