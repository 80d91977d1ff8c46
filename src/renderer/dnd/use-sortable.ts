import {
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { SortGesture } from './sort-gesture'

interface SortableOptions {
  list: RefObject<HTMLElement | null>
  ids: string[]
  /** While it is absent, before a saved order was read for example, no row can be grabbed. */
  onMove?(id: string, to: number): void
}

/** A list whose rows are sorted by the pointer. `sortingId`: the row that is on its way. */
export function useSortable({ list, ids, onMove }: SortableOptions) {
  const [sortingId, setSortingId] = useState<string | null>(null)
  const gesture = useRef<SortGesture | null>(null)
  const move = useRef(onMove)
  useLayoutEffect(() => {
    move.current = onMove
  })

  // Another order of the same rows is no reason to let go.
  const rows = ids.toSorted().join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when a row has come or gone
  useEffect(() => () => gesture.current?.abort(), [rows])
  useEffect(() => () => gesture.current?.drop(), [])

  return {
    sortingId,
    itemProps: (id: string) => ({
      'data-sort-id': id,
      onPointerDown(event: PointerEvent) {
        if (!onMove || event.button !== 0 || gesture.current || !list.current) return
        gesture.current = new SortGesture({
          list: list.current,
          id,
          start: event.nativeEvent,
          onSorting: setSortingId,
          onMove: (moved, to) => flushSync(() => move.current?.(moved, to)),
          onEnd() {
            gesture.current = null
          },
        })
      },
    }),
  }
}
