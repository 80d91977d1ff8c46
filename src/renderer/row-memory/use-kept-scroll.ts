import { type RefObject, useContext, useLayoutEffect, useRef } from 'react'
import { RowMemory } from './row-memory'

const GESTURES = ['wheel', 'pointerdown', 'keydown'] as const

/** For a scroll box: it stands where it was left, once so much of its content is drawn again. */
export function useKeptScroll<Box extends HTMLElement>(name: string): RefObject<Box | null> {
  const memory = useContext(RowMemory)
  const ref = useRef<Box>(null)
  useLayoutEffect(() => {
    const box = ref.current!
    const key = `${name}:scroll`
    let aim = (memory?.get(key) as number | undefined) ?? 0
    const goOn = () => {
      if (aim === 0) return
      box.scrollTop = aim
      if (box.scrollTop >= aim - 1) aim = 0
    }
    const stop = () => {
      aim = 0
    }
    const keep = () => {
      if (aim === 0) memory?.set(key, box.scrollTop)
    }
    goOn()
    const growth = new ResizeObserver(goOn)
    for (const child of box.children) growth.observe(child)
    for (const gesture of GESTURES) box.addEventListener(gesture, stop, { passive: true })
    box.addEventListener('scroll', keep)
    return () => {
      growth.disconnect()
      for (const gesture of GESTURES) box.removeEventListener(gesture, stop)
      box.removeEventListener('scroll', keep)
    }
  }, [memory, name])
  return ref
}
