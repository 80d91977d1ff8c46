import { t } from '../../shared/i18n'
import type { MergeBy } from '../../shared/repos'
import type { ActionResult } from '../../shared/result'
import { isMemberLimit, MEMBER_LIMIT, memberLimitOf } from '../../shared/team/member-limit'
import { type RepoKeyStore, saveKey } from '../stores/repo-key-store'

interface RepoSettingsDeps {
  mergeByStore: RepoKeyStore
  memberLimit: RepoKeyStore
  memberLimitChanged(): void
}

/** How a repository's automatic runs and teams work. What is usual has no row. */
export class RepoSettings {
  constructor(private readonly deps: RepoSettingsDeps) {}

  mergeBy(repoPath: string): MergeBy {
    return this.deps.mergeByStore.get(repoPath) === 'host' ? 'host' : 'human'
  }

  setMergeBy(repoPath: string, by: MergeBy): Promise<ActionResult> {
    const { mergeSaveFailed } = t.settings.repo
    return saveKey(this.deps.mergeByStore, repoPath, by === 'host' ? 'host' : '', mergeSaveFailed)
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
