import { join } from 'node:path'
import type { IpcHandlers } from '../../shared/api-spec'
import { RepoKeyStore } from '../stores/repo-key-store'
import { GithubBook, type GithubBookDeps } from './github-book'

export type OpenGithubBook = Pick<GithubBookDeps, 'originKeyOf' | 'openUrl'> & { stateDir: string }

/** The book on its file of the state folder and the installed `gh`. Call its `init` next. */
export function openGithubBook({ stateDir, ...deps }: OpenGithubBook): GithubBook {
  return new GithubBook({ ...deps, repos: new RepoKeyStore(join(stateDir, 'repo-github.json')) })
}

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
