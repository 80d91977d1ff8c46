import type { GithubRepoResult } from '../../../shared/github/github-view'
import { t } from '../../../shared/i18n'
import type { OriginReader } from '../../git/origin-reader'

export interface GithubViewerDeps {
  /** The repository's "owner/repo", in lower case. */
  originKeyOf: OriginReader
}

/** What the window shows of GitHub. */
export class GithubViewerBook {
  constructor(private readonly deps: GithubViewerDeps) {}

  /** Where a bare "#12" in a session's conversation belongs. */
  async ref(repoPath: string): Promise<GithubRepoResult> {
    const [owner, repo] = (await this.deps.originKeyOf(repoPath))?.split('/') ?? []
    return owner && repo ? { ok: true, owner, repo } : { ok: false, reason: t.github.noOrigin }
  }
}
