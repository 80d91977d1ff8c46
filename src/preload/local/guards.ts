import type { FromPage } from '../../shared/frame/messages'

/** What a desktop window doesn't let its page do: leave, or open windows of its own. */
export function guardPage(tell: (message: FromPage) => void): void {
  const openOutside = (url: string) => tell(['window', new URL(url, location.href).href])

  window.open = url => {
    if (url) openOutside(String(url))
    return null
  }
  window.addEventListener('click', event => {
    const link = event.composedPath().find(node => node instanceof HTMLAnchorElement)
    if (event.defaultPrevented || !link?.target || link.target === '_self') return
    event.preventDefault()
    openOutside(link.href)
  })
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
