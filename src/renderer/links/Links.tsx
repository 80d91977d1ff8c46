import { createContext, type ReactNode, useContext } from 'react'
import { cardOf } from '../store/shown-card'
import { useStore } from '../store/use-store'
import { useToast } from '../toast/Toasts'
import { openReference } from './open-reference'
import { useLinkIntercept } from './use-link-intercept'
import { type LinkOpener, useLinkOpener } from './use-link-opener'

const LinkOpening = createContext(false)
const OpenInBrowser = createContext<LinkOpener['open']>(() => {})

/** A link is on its way to the browser, which isn't in front yet. */
export function useLinkOpening(): boolean {
  return useContext(LinkOpening)
}

/** Leads to the browser of the repository, whatever the address is. */
export function useOpenInBrowser(): LinkOpener['open'] {
  return useContext(OpenInBrowser)
}

/** Sends every link of the window to the browser of its repository. */
export function Links({ children }: { children: ReactNode }) {
  const repoPath = useStore(state => cardOf(state, state.focusedId)?.repoPath ?? null)
  const notify = useToast()
  const { opening, open } = useLinkOpener(window.quorl)
  useLinkIntercept(repoPath, open, (number, repository) => {
    void openReference(window.quorl, number, repository, open, notify)
  })
  return (
    <OpenInBrowser value={open}>
      <LinkOpening value={opening}>{children}</LinkOpening>
    </OpenInBrowser>
  )
}
