import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/**
 * Marks the notices (`data-own-line`) while they don't fit whole beside the rest of the band, so that
 * they get a line of their own. The page can't tell it by its styles alone.
 */
export function useOwnLine(notices: RefObject<HTMLElement | null>): void {
  const width = useRef(0)

  // At every drawing: the counts beside them, and their own texts, have other lengths.
  useLayoutEffect(() => {
    const own = notices.current
    // Once there they stay: with each count that comes and goes, the list would move under the pointer.
    if (own && (own.dataset.ownLine === undefined || own.childElementCount === 0)) place(own)
  })
  useEffect(() => {
    const own = notices.current
    const band = own?.parentElement
    if (!own || !band) return
    const sizes = new ResizeObserver(() => {
      if (band.clientWidth === width.current) return
      width.current = band.clientWidth
      place(own)
    })
    sizes.observe(band)
    return () => sizes.disconnect()
  }, [notices])
}

function place(notices: HTMLElement): void {
  delete notices.dataset.ownLine
  const parts = [...notices.querySelectorAll<HTMLElement>('.clip, .btn')]
  if (notices.childElementCount > 1 || parts.some(part => part.scrollWidth > part.clientWidth)) {
    notices.dataset.ownLine = ''
  }
}
