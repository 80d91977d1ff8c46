import { createContext, type ReactNode, useContext } from 'react'
import { type GithubLink, parseGithubLink } from '../../shared/github/links'
import { cardOf } from '../store/shown-card'
import { useDispatch, useStore } from '../store/use-store'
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

/** Leads to the browser whatever the address is; a pressed link may be shown in the window instead. */
export function useOpenInBrowser(): LinkOpener['open'] {
  return useContext(OpenInBrowser)
}

/**
 * Takes every link of the window: pull requests and issues are read beside the conversation, the
 * rest goes to the browser of its repository.
 */
export function Links({ children }: { children: ReactNode }) {
  const repoPath = useStore(state => cardOf(state, state.focusedId)?.repoPath ?? null)
  const viewerOn = useStore(state => state.githubViewer)
  const dispatch = useDispatch()
  const notify = useToast()
  const { opening, open } = useLinkOpener(window.quorl)
  const read = (target: GithubLink) => dispatch({ type: 'readOnGithub', target })

  const openLink = (href: string, repository: string | null) => {
    const target = viewerOn && parseGithubLink(href)
    if (target) read(target)
    else open(href, repository)
  }
  useLinkIntercept(repoPath, openLink, (number, repository, modified) => {
    const ways = { read: viewerOn && !modified ? read : null, open, notify }
    void openReference(window.quorl, number, repository, ways)
  })
  return (
    <OpenInBrowser value={open}>
      <LinkOpening value={opening}>{children}</LinkOpening>
    </OpenInBrowser>
  )
}
