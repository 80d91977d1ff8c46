import type { IpcHandlers } from '../../shared/api-spec'
import type { BrowserBook } from './browser-book'

/** The page's calls about browsers. */
export function browserHandlers(book: BrowserBook) {
  return {
    openLink: (url, repoPath) => book.open(url, repoPath),
    repoBrowser: repoPath => book.status(repoPath),
    setRepoBrowser: (repoPath, account) => book.setForRepo(repoPath, account),
  } satisfies Partial<IpcHandlers>
}
