import type { IpcHandlers } from '../../shared/api-spec'
import type { GithubBook } from './github-book'

/** The page's calls about GitHub accounts. */
export function githubHandlers(book: GithubBook) {
  return {
    repoGithub: repoPath => book.status(repoPath),
    setRepoGithub: (repoPath, user) => book.setForRepo(repoPath, user),
    beginGithubLogin: repoPath => book.beginLogin(repoPath),
    finishGithubLogin: () => book.finishLogin(),
    cancelGithubLogin: () => book.cancelLogin(),
  } satisfies Partial<IpcHandlers>
}
