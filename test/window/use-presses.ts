import { useEffect } from 'react'

/** Presses buttons of the scene, one after the other, as soon as they are there. */
export function usePresses(...selectors: (string | undefined)[]): void {
  const wanted = selectors.filter(Boolean).join('\n')
  useEffect(() => {
    const buttons = wanted.split('\n')
    const press = () => {
      const [next] = buttons
      const button = next && document.querySelector<HTMLElement>(next)
      if (!button) return
      buttons.shift()
      button.focus()
      button.click()
    }
    press()
    // Not a timer: some tests let time stand still.
    const observer = new MutationObserver(press)
    observer.observe(document.body, { childList: true, subtree: true })
    return () => observer.disconnect()
  }, [wanted])
}
