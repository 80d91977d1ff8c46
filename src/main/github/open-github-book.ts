import { join } from 'node:path'
import { RepoKeyStore } from '../stores/repo-key-store'
import { GithubBook, type GithubBookDeps } from './github-book'

type OpenGithubBook = Pick<GithubBookDeps, 'originKeyOf' | 'openUrl'> & { stateDir: string }

/** The book on its file of the state folder and the installed `gh`. Call its `init` next. */
export function openGithubBook({ stateDir, ...deps }: OpenGithubBook): GithubBook {
  return new GithubBook({ ...deps, repos: new RepoKeyStore(join(stateDir, 'repo-github.json')) })
}
