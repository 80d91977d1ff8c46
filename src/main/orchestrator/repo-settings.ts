import { t } from '../../shared/i18n'
import type { MergeBy } from '../../shared/repos'
import type { ActionResult } from '../../shared/result'
import { isMemberLimit, MEMBER_LIMIT, memberLimitOf } from '../../shared/team/member-limit'
import { type RepoKeyStore, saveKey } from '../stores/repo-key-store'

interface RepoSettingsDeps {
  mergeByStore: RepoKeyStore
  memberLimit: RepoKeyStore
  /** Cards tell who merges. */
  mergeByChanged(): void
  memberLimitChanged(): void
}

/** How a repository's automatic runs and teams work. What is usual has no row. */
export class RepoSettings {
  constructor(private readonly deps: RepoSettingsDeps) {}

  mergeBy(repoPath: string): MergeBy {
    return this.deps.mergeByStore.get(repoPath) === 'host' ? 'host' : 'human'
  }

  async setMergeBy(repoPath: string, by: MergeBy): Promise<ActionResult> {
    const { mergeByStore, mergeByChanged } = this.deps
    const { mergeSaveFailed } = t.settings.repo
    const stored = by === 'host' ? 'host' : ''
    const saved = await saveKey(mergeByStore, repoPath, stored, mergeSaveFailed)
    if (saved.ok) mergeByChanged()
    return saved
  }

  teamMaxMembers(repoPath: string): number {
    return memberLimitOf(this.deps.memberLimit.get(repoPath))
  }

  async setTeamMaxMembers(repoPath: string, limit: number): Promise<ActionResult> {
    const { teamMaxMembersRange, teamMaxMembersSaveFailed } = t.settings.repo
    const { min, max, usual } = MEMBER_LIMIT
    if (!isMemberLimit(limit)) return { ok: false, reason: teamMaxMembersRange(min, max) }
    const stored = limit === usual ? '' : String(limit)
    const { memberLimit, memberLimitChanged } = this.deps
    const saved = await saveKey(memberLimit, repoPath, stored, teamMaxMembersSaveFailed)
    if (saved.ok) memberLimitChanged()
    return saved
  }
}
