import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { matchBinding } from '../../shared/keymap'
import { isTaken } from '../keys/is-taken'
import { useGetState } from '../store/use-store'
import { type RowWalk, stepRows } from './row-walk'

/** How long the user has to stay on a row before its session is opened. */
export const ROW_OPEN_MS = 400

/** Arrows pressed in one of these move a caret, a menu, or a list of its own. */
const OWN_ARROWS =
  'input, textarea, select, [contenteditable="true"], [data-terminal], aside, [role="menu"], [role="listbox"]'

interface RowKeys {
  list: RefObject<HTMLElement | null>
  /** What in it is a row. */
  selector: string
  /** "rooms": the arrows choose a row, and Enter opens it. "inside": they show it at once. */
  layer: 'rooms' | 'inside'
  onOpen(id: string): void
  /** Shows a session in passing; null for the opened one again. */
  onPeek?(id: string | null): void
}

/** ↑ and ↓ walk the rows of a list from anywhere in the window. Gives the row last chosen by them. */
export function useRowKeys({ list, selector, layer, onOpen, onPeek }: RowKeys) {
  const [picked, setPicked] = useState<string | null>(null)
  const getState = useGetState()
  const open = useEffectEvent(onOpen)
  const peek = useEffectEvent((id: string | null) => onPeek?.(id))
  const isPicked = useEffectEvent((id: string | undefined) => id === picked)
  const chosen = useEffectEvent(() => picked)

  useEffect(() => {
    let walk: RowWalk | null = null
    let opening = 0
    /** Shown when the key is let go: until then the rows only fly by. */
    let held: { id: string | null } | null = null
    const peeking = { frame: 0, timer: 0 }

    const cancelPeek = () => {
      cancelAnimationFrame(peeking.frame)
      clearTimeout(peeking.timer)
    }
    /** The focus is drawn on its new row before the session is. */
    const schedulePeek = (id: string | null) => {
      cancelPeek()
      peeking.frame = requestAnimationFrame(() => {
        peeking.timer = window.setTimeout(() => peek(id))
      })
    }

    const show = (row: HTMLElement, id: string, repeated: boolean) => {
      clearTimeout(opening)
      const opened = row.dataset.opened === 'true'
      const shown = opened ? null : id
      held = repeated ? { id: shown } : null
      if (repeated) cancelPeek()
      else schedulePeek(shown)
      if (opened) return
      opening = window.setTimeout(() => {
        // By a click, say, the user may be somewhere else by now.
        if (getState().focusedId === id) open(id)
      }, ROW_OPEN_MS)
    }

    const onKeyDown = (event: KeyboardEvent) => {
      if (isTaken(event)) return
      const command = matchBinding(event, layer)?.command
      if (command !== 'moveRow' && command !== 'openPickedRow') return
      const target = event.target instanceof Element ? event.target : document.body
      if (target.closest(OWN_ARROWS)) return
      const rows = [...(list.current?.querySelectorAll<HTMLElement>(selector) ?? [])]
      if (command === 'openPickedRow') {
        const row = rows.find(({ dataset }) => isPicked(dataset.sessionId))
        if (row?.dataset.sessionId && !target.closest('button, a')) open(row.dataset.sessionId)
        return
      }
      if (rows.length === 0) return
      event.preventDefault()
      const idOf = (row: HTMLElement | undefined) => row?.dataset.sessionId ?? null
      walk = stepRows(
        walk,
        {
          ids: rows.flatMap(row => idOf(row) ?? []),
          focused: idOf(rows.find(row => row === document.activeElement)),
          picked: layer === 'rooms' ? chosen() : null,
          current: idOf(rows.find(row => row.ariaCurrent === 'true')),
        },
        event.key === 'ArrowUp' ? -1 : 1,
        Date.now(),
      )
      const row = rows.find(row => idOf(row) === walk?.at)
      if (!walk || !row) return
      row.focus()
      setPicked(walk.at)
      if (layer === 'inside') show(row, walk.at, event.repeat)
    }
    const onKeyUp = ({ key }: KeyboardEvent) => {
      if (!held || (key !== 'ArrowUp' && key !== 'ArrowDown')) return
      schedulePeek(held.id)
      held = null
    }
    window.addEventListener('keydown', onKeyDown)
    window.addEventListener('keyup', onKeyUp)
    return () => {
      window.removeEventListener('keydown', onKeyDown)
      window.removeEventListener('keyup', onKeyUp)
      clearTimeout(opening)
      cancelPeek()
    }
  }, [list, selector, layer, getState])

  return [picked, setPicked] as const
}
