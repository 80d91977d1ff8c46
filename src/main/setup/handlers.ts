import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { IpcHandlers } from '../../shared/api-spec'
import type { RepoSetupBook } from './repo-setup-book'
import type { RepoSetupDrafter } from './repo-setup-drafter'

/** The page's calls about repository setups. */
export function setupHandlers(book: RepoSetupBook, drafter: RepoSetupDrafter) {
  return {
    repoSetup: repoPath => book.settingsFor(repoPath),
    hasSubmodules: repoPath => existsSync(join(repoPath, '.gitmodules')),
    saveRepoSetup: (repoPath, setup) => book.save(repoPath, setup),
    draftRepoSetup: (sessionId, current) => drafter.draft(sessionId, current),
    cancelRepoSetupDraft: () => drafter.cancel(),
  } satisfies Partial<IpcHandlers>
}
