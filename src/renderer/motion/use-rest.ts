import { useEffect } from 'react'

/** Tells the styles while another application is in front: what moves all day rests meanwhile. */
export function useRest(): void {
  useEffect(() => {
    const look = () => {
      // A page inside this one may have the focus: the window is still in front.
      document.documentElement.toggleAttribute('data-away', !document.hasFocus())
    }
    look()
    window.addEventListener('focus', look)
    window.addEventListener('blur', look)
    return () => {
      window.removeEventListener('focus', look)
      window.removeEventListener('blur', look)
    }
  }, [])
}
