/**
 * Runs something once the window was in front for so long: nobody reads a notice while they look at
 * another application. Answers what gives it up.
 */
export function whileInFront(ms: number, run: () => void): () => void {
  let left = ms
  let since: number | null = null
  let timer = 0
  const stop = () => {
    clearTimeout(timer)
    window.removeEventListener('focus', look)
    window.removeEventListener('blur', look)
  }
  const look = () => {
    // A page inside this one may have taken the focus: the window is still in front.
    const inFront = document.hasFocus()
    if (inFront && since === null) {
      since = performance.now()
      timer = window.setTimeout(() => {
        stop()
        run()
      }, left)
    } else if (!inFront && since !== null) {
      clearTimeout(timer)
      left -= performance.now() - since
      since = null
    }
  }
  window.addEventListener('focus', look)
  window.addEventListener('blur', look)
  look()
  return stop
}
