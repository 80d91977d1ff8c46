import { useState } from 'react'
import type { QuorlApi } from '../../shared/api-spec'

const BROWSER_LIMIT_MS = 5000

/** Resolves when the window loses the focus, which an opening browser takes, or after the limit. */
function untilBrowserFront(limitMs = BROWSER_LIMIT_MS): Promise<void> {
  return new Promise(resolve => {
    const done = () => {
      clearTimeout(timer)
      window.removeEventListener('blur', done)
      resolve()
    }
    const timer = setTimeout(done, limitMs)
    window.addEventListener('blur', done)
  })
}

export interface LinkOpener {
  /** A link is on its way to the browser. */
  opening: boolean
  /** The one road of web links to the browser; the same function as long as the page lives. */
  open(url: string, repoPath: string | null): void
}

export function useLinkOpener(api: Pick<QuorlApi, 'openLink'>): LinkOpener {
  // A count: of two links pressed one after the other, the first must not end the second's wait.
  const [links, setLinks] = useState(0)
  const [open] = useState(() => async (url: string, repoPath: string | null) => {
    setLinks(count => count + 1)
    // The main process falls back to the system's browser by itself, and says so.
    await Promise.allSettled([api.openLink(url, repoPath), untilBrowserFront()])
    setLinks(count => count - 1)
  })
  return { opening: links > 0, open }
}
