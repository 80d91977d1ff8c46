import { t } from '../../shared/i18n'
import type { MergeBy } from '../../shared/repos'
import { type ActionResult, messageOf } from '../../shared/result'
import { isMemberLimit, MEMBER_LIMIT, memberLimitOf } from '../../shared/team/member-limit'
import type { RepoKeyStore } from '../stores/repo-key-store'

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
    return save(this.deps.mergeByStore, repoPath, by === 'host' ? 'host' : '', mergeSaveFailed)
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
    const saved = await save(memberLimit, repoPath, stored, teamMaxMembersSaveFailed)
    if (saved.ok) memberLimitChanged()
    return saved
  }
}

async function save(
  store: RepoKeyStore,
  repoPath: string,
  value: string,
  failed: (reason: string) => string,
): Promise<ActionResult> {
  try {
    await store.set(repoPath, value)
    return { ok: true }
  } catch (error) {
    return { ok: false, reason: failed(messageOf(error)) }
  }
}
