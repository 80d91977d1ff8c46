import { join } from 'node:path'
import { toasts } from '../shell/toast-bus'
import { RepoKeyStore } from '../stores/repo-key-store'
import { BrowserBook, type BrowserBookDeps } from './browser-book'
import { createBrowserProbe } from './browser-probe'

interface OpenBrowserBook extends Pick<BrowserBookDeps, 'originKeyOf'> {
  stateDir: string
  /** Opens an address with the system's default application for it. */
  openAddress(url: string): Promise<void>
}

/** The book on the files of the state folder and the browsers of this Mac. Call its `init` next. */
export function openBrowserBook(deps: OpenBrowserBook): BrowserBook {
  const { stateDir, originKeyOf, openAddress } = deps
  return new BrowserBook({
    ...createBrowserProbe(),
    originKeyOf,
    openDefault: url => {
      openAddress(url).catch(error => console.error('Could not open a link', error))
    },
    repos: new RepoKeyStore(join(stateDir, 'repo-browser.json')),
    shimDir: join(stateDir, 'browser-shim'),
    onFail: (text, cause) => toasts.show(text, cause),
  })
}
