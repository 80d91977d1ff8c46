import { useEffectEvent, useLayoutEffect } from 'react'
import type { ChatRows } from './chat-rows'
import type { VirtualRows } from './use-virtual-rows'

type Memory = Map<string, unknown>

interface ReadingPlace {
  /** The place of the item at the top of the view: in which row it stands, the layout decides. */
  item: number
  /** How much of its row is above. */
  part: number
}

const KEY = 'reading-place'
const shown = new WeakMap<Memory, () => void>()

/**
 * Whoever looks aside comes back to the same line. A conversation whose events are still being read
 * (not `whole`) has no such line yet.
 */
export function useReadingPlace(
  rows: VirtualRows,
  chatRows: ChatRows,
  memory: Memory,
  whole: boolean,
): void {
  const arrive = useEffectEvent(() => {
    const kept = memory.get(KEY) as ReadingPlace | undefined
    if (kept) rows.showAt({ row: chatRows.rowOf(kept.item), part: kept.part })
  })
  const leave = useEffectEvent(() => {
    const place = rows.place()
    if (place) memory.set(KEY, { item: chatRows.startOf(place.row), part: place.part })
    else memory.delete(KEY)
  })
  const follow = useEffectEvent(() => rows.follow())

  useLayoutEffect(() => {
    if (!whole) return
    arrive()
    return leave
  }, [whole])
  useLayoutEffect(() => {
    shown.set(memory, follow)
    return () => {
      shown.delete(memory)
    }
  }, [memory])
}

/** For whoever speaks in a conversation: its end is where the words appear, and the answer. */
export function followEnd(memory: Memory): void {
  memory.delete(KEY)
  shown.get(memory)?.()
}
