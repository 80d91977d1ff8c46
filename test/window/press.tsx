import { useEffect } from 'react'

/** Presses a button of the scene as soon as it is there. */
export function Press({ what }: { what: string }) {
  useEffect(() => {
    const timer = setInterval(() => {
      const button = document.querySelector<HTMLElement>(what)
      if (!button) return
      button.focus()
      button.click()
      clearInterval(timer)
    })
    return () => clearInterval(timer)
  }, [what])
  return null
}
