import type { FromPage } from '../../shared/frame/messages'

/** What a desktop window doesn't let its page do: leave, or open windows of its own. */
export function guardPage(tell: (message: FromPage) => void): void {
  const openOutside = (url: string) => tell(['window', new URL(url, location.href).href])

  window.open = url => {
    if (url) openOutside(String(url))
    return null
  }
  const leaveToOutside = (event: MouseEvent) => {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement)
    if (event.defaultPrevented || event.button > 1 || !link?.href) return
    // A browser opens these in a window of its own, too.
    const held = event.ctrlKey || event.metaKey || event.shiftKey || event.button === 1
    if (!held && (!link.target || link.target === '_self')) return
    event.preventDefault()
    openOutside(link.href)
  }
  window.addEventListener('click', leaveToOutside)
  window.addEventListener('auxclick', leaveToOutside)
  window.navigation?.addEventListener('navigate', event => {
    const stays = event.destination.sameDocument || event.navigationType === 'reload'
    if (!stays && event.cancelable) event.preventDefault()
  })

  const see = () => tell(['seen', document.visibilityState === 'visible', document.hasFocus()])
  document.addEventListener('visibilitychange', see)
  window.addEventListener('focus', see)
  window.addEventListener('blur', see)
  see()
}
