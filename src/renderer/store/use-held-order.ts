import { type RefObject, useEffect, useEffectEvent } from 'react'
import { inHeldOrder } from './held-order'
import { useDispatch, useGetState, useStore } from './use-store'

/** A card is read in that time. A pointer that lies there all day must not hide who needs the person. */
const REST_MS = 5000

/** A row that is one large button only opens: what it holds beside that can cost work. */
const BUTTON = 'button:not([data-row])'

/** What a hand does that is about to press something. */
const MOVES = ['pointermove', 'pointerdown', 'wheel', 'dragover'] as const

/**
 * Keeps the rows of a list, given by their keys, where they are while the pointer is about to press
 * one: until it has left or rested, and as long as it is over a small button.
 */
export function useHeldOrder(list: RefObject<HTMLElement | null>, order: string[]): void {
  const dispatch = useDispatch()
  const getState = useGetState()
  const hold = useEffectEvent(() => {
    if (getState().heldOrder === null) dispatch({ type: 'holdOrder', order })
  })

  useEffect(() => {
    const own = list.current
    let rest = 0
    const release = () => {
      clearTimeout(rest)
      rest = 0
      dispatch({ type: 'holdOrder', order: null })
    }
    const follow = ({ type, target }: Event) => {
      const isOnButton = target instanceof Element && target.closest(BUTTON) !== null
      // Rows that move under a pointer at rest tell of it as well.
      const moves = type !== 'pointerover'
      if (isOnButton || moves) {
        hold()
        clearTimeout(rest)
        rest = 0
      }
      if (!isOnButton) rest ||= window.setTimeout(release, REST_MS)
    }
    const events = [...MOVES, 'pointerover'] as const
    for (const event of events) own?.addEventListener(event, follow, { passive: true })
    own?.addEventListener('pointerleave', release)
    return () => {
      for (const event of events) own?.removeEventListener(event, follow)
      own?.removeEventListener('pointerleave', release)
      release()
    }
  }, [list, dispatch])
}

/** The rows in the order in which they are to be drawn. */
export function useSteadyRows<Row>(
  list: RefObject<HTMLElement | null>,
  rows: Row[],
  keyOf: (row: Row) => string,
): Row[] {
  const held = useStore(state => state.heldOrder)
  const byKey = new Map(rows.map(row => [keyOf(row), row]))
  const order = inHeldOrder([...byKey.keys()], held)
  useHeldOrder(list, order)
  return order.flatMap(key => byKey.get(key) ?? [])
}
