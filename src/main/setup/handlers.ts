import type { IpcHandlers } from '../../shared/api-spec'
import type { RepoSetupBook } from './repo-setup-book'

/** The page's calls about repository setups. */
export function setupHandlers(book: RepoSetupBook) {
  return {
    repoSetup: repoPath => book.settingsFor(repoPath),
    saveRepoSetup: (repoPath, setup) => book.save(repoPath, setup),
  } satisfies Partial<IpcHandlers>
}
