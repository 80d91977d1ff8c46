import { useEffect, useEffectEvent } from 'react'
import { isWebUrl } from '../../shared/browser'

type Keys = Pick<MouseEvent, 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>

function isModified(event: Keys): boolean {
  return event.metaKey || event.ctrlKey || event.shiftKey || event.altKey
}

/**
 * Takes the clicks on every link of the page, because what draws a link doesn't know its repository:
 * that is `repoPath`, the shown session's, unless an element around the link names another in
 * `data-repo-path`. What the platform does with other buttons and held keys stays its own.
 */
export function useLinkIntercept(
  repoPath: string | null,
  open: (href: string, repoPath: string | null) => void,
  openRef?: (number: number, repoPath: string | null, modified: boolean) => void,
): void {
  const onClick = useEffectEvent((event: MouseEvent) => {
    if (event.defaultPrevented || event.button !== 0 || !(event.target instanceof Element)) return
    const named = event.target.closest<HTMLElement>('[data-repo-path]')?.dataset.repoPath
    const repository = named ?? repoPath

    const ref = event.target.closest<HTMLElement>('a[data-gh-ref]')
    if (ref && openRef) {
      event.preventDefault()
      openRef(Number(ref.dataset.ghRef), repository, isModified(event))
      return
    }
    if (isModified(event)) return
    const href = event.target.closest('a')?.getAttribute('href')
    if (!href || !isWebUrl(href)) return
    // Otherwise it would open a second time, in the system's own browser.
    event.preventDefault()
    open(href, repository)
  })

  useEffect(() => {
    document.addEventListener('click', onClick)
    return () => document.removeEventListener('click', onClick)
  }, [])
}
