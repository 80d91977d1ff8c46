import type { IpcHandlers } from '../../shared/api-spec'
import type { RepoInstructionsBook } from './repo-instructions-book'

/** The page's calls about instructions. */
export function instructionsHandlers(book: RepoInstructionsBook) {
  return {
    repoInstructions: repoPath => book.view(repoPath),
    repoInstructionsHistory: repoPath => book.history(repoPath),
    repoInstructionsDiff: (repoPath, rev) => book.diff(repoPath, rev),
  } satisfies Partial<IpcHandlers>
}
