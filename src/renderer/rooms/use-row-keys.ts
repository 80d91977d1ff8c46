import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { matchBinding } from '../../shared/keymap'
import { isTaken } from '../keys/is-taken'
import { keepsKey } from '../keys/own-keys'
import { useGetState } from '../store/use-store'
import { PassingBy } from './passing-by'
import { type RowWalk, stepRows } from './row-walk'

interface RowKeys {
  list: RefObject<HTMLElement | null>
  /** What in it is a row. */
  selector: string
  /** "rooms": the arrows choose a row, and Enter opens it. "inside": they show it at once. */
  layer: 'rooms' | 'inside'
  onOpen(id: string): void
  /** Shows a session in passing; null for the opened one again. */
  onPeek?(id: string | null, hurried: boolean): void
}

/** ↑ and ↓ walk the rows of a list from anywhere in the window. Gives the row last chosen by them. */
export function useRowKeys({ list, selector, layer, onOpen, onPeek }: RowKeys) {
  const [picked, setPicked] = useState<string | null>(null)
  const getState = useGetState()
  const open = useEffectEvent(onOpen)
  const peek = useEffectEvent((id: string | null, hurried: boolean) => onPeek?.(id, hurried))
  const pickedNow = useEffectEvent(() => picked)

  useEffect(() => {
    let walk: RowWalk | null = null
    const passing = new PassingBy({
      shownId: () => getState().focusedId,
      open: id => open(id),
      peek: (id, hurried) => peek(id, hurried),
    })

    const openPicked = (rows: HTMLElement[], target: Element) => {
      const id = pickedNow()
      // A button or a link has Enter for itself.
      if (id === null || target.closest('button, a')) return
      if (rows.some(row => idOf(row) === id)) open(id)
    }
    const move = (rows: HTMLElement[], event: KeyboardEvent) => {
      const now = {
        ids: rows.flatMap(row => idOf(row) ?? []),
        focused: idOf(rows.find(row => row === document.activeElement)),
        picked: layer === 'rooms' ? pickedNow() : null,
        current: idOf(rows.find(row => row.ariaCurrent === 'true')),
      }
      walk = stepRows(walk, now, event.key === 'ArrowUp' ? -1 : 1, Date.now())
      const at = walk?.at
      const row = rows.find(one => idOf(one) === at)
      if (at === undefined || !row) return
      row.focus()
      setPicked(at)
      if (layer === 'inside') passing.reach(row, at, event)
    }

    const onKeyDown = (event: KeyboardEvent) => {
      if (isTaken(event)) return
      const command = matchBinding(event, layer)?.command
      if (command !== 'moveRow' && command !== 'openPickedRow') return
      const target = event.target instanceof Element ? event.target : document.body
      if (keepsKey(event)) return
      const rows = [...(list.current?.querySelectorAll<HTMLElement>(selector) ?? [])]
      if (command === 'openPickedRow') return openPicked(rows, target)
      if (rows.length === 0) return
      event.preventDefault()
      move(rows, event)
    }
    const onKeyUp = ({ key }: KeyboardEvent) => {
      if (key === 'ArrowUp' || key === 'ArrowDown') passing.release()
    }
    window.addEventListener('keydown', onKeyDown)
    window.addEventListener('keyup', onKeyUp)
    return () => {
      window.removeEventListener('keydown', onKeyDown)
      window.removeEventListener('keyup', onKeyUp)
      passing.stop()
    }
  }, [list, selector, layer, getState])

  return [picked, setPicked] as const
}

function idOf(row: HTMLElement | undefined): string | null {
  return row?.dataset.sessionId ?? null
}
