import { t } from '../../../shared/i18n'
import type { SessionRecord } from '../../../shared/session/record'
import type { ShotDiffs } from './shot-diffs'
import { shotDirOf, worktreeShots } from './shot-files'

interface LocalShots {
  /** One with a side only counts too. */
  pairs: number
  /** Pairs that show the same picture twice. */
  same: number
  reason: string | null
}

/** What a member's report says of its pictures; null for a member without a worktree. */
export async function shotsOf(
  { worktreePath }: Pick<SessionRecord, 'worktreePath'>,
  diffs: ShotDiffs,
): Promise<string | null> {
  return worktreePath === null ? null : shotsLine(await localShots(worktreePath, diffs))
}

export async function localShots(worktreePath: string, diffs: ShotDiffs): Promise<LocalShots> {
  const { pairs, reason } = await worktreeShots(worktreePath)
  let same = 0
  for (const pair of pairs) {
    const diff = await diffs.ofPair(shotDirOf(worktreePath), pair)
    if (diff?.kind === 'same') same += 1
  }
  return { pairs: pairs.length, same, reason }
}

export function shotsLine({ pairs, same, reason }: LocalShots): string {
  const { shots, sameShots, noShots, noShotsReason } = t.prompt.team.run.report
  if (pairs === 0) return noShots(reason ?? noShotsReason)
  return shots(pairs) + (same > 0 ? sameShots(same) : '')
}
