import { createContext, type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import { flushSync } from 'react-dom'
import { elementsOf, type Part } from './virtual-rows'

interface SelectedRows {
  /** The places of rows that have to be drawn for the selection, wherever the reader is. */
  places: readonly number[]
  /** They are being copied: nothing in them may be left out. */
  copied: boolean
}

export const noSelectedRows: SelectedRows = { places: [], copied: false }

/** What only draws its part in view draws all of it. */
export const CopiedWhole = createContext(false)

/** The browser writes the looks of all elements beside the text: for thousands of rows, half a minute. */
const STYLED_ROWS = 200

/**
 * A selection loses the ends that are taken off the page, and the clipboard gets only what is drawn.
 * So the rows with its ends stay, and all between them come back while they are copied.
 */
export function useSelectedRows(
  column: RefObject<HTMLElement | null>,
  parts: Part[],
  selected: SelectedRows,
  select: (next: SelectedRows) => void,
): void {
  /** Where its text was pressed last. The caret is back in the box by the time of a press with ⇧. */
  const pressed = useRef<Range | null>(null)

  const holdEnds = useEffectEvent(() => {
    if (!column.current) return
    const start = pressed.current?.startContainer ?? null
    const places = elementsOf(column.current, parts)
      .filter(({ kind }) => kind === 'rows')
      .filter(({ element }) => holdsSelectionEnd(element) || element.contains(start))
      .map(({ from }) => from)
    const isNews = selected.copied || selected.places.join() !== places.join()
    if (isNews) select({ places, copied: false })
  })

  const drawAll = useEffectEvent((event: ClipboardEvent) => {
    const selection = document.getSelection()
    if (!selection || selection.isCollapsed) return
    const touched = elementsOf(column.current!, parts).filter(({ element }) =>
      selection.containsNode(element, true),
    )
    if (touched.length === 0) return
    const from = touched[0]!.from
    const places = Array.from({ length: touched.at(-1)!.to - from }, (_, at) => from + at)
    // The browser reads the page as soon as this notice has gone round.
    flushSync(() => select({ places, copied: true }))
    if (places.length > STYLED_ROWS) {
      event.clipboardData?.setData('text/plain', selection.toString())
      event.preventDefault()
    }
    setTimeout(holdEnds)
  })

  const selectOn = useEffectEvent((event: MouseEvent) => {
    const start = pressed.current
    const isHere = event.target instanceof Node && column.current?.contains(event.target)
    if (!event.shiftKey || !isHere || !start?.startContainer.isConnected) return
    const selection = document.getSelection()
    if (selection?.anchorNode instanceof Text) return
    selection?.collapse(start.startContainer, start.startOffset)
  })

  const notePress = useEffectEvent(() => {
    const selection = document.getSelection()
    const node = selection?.anchorNode
    if (node instanceof Text && column.current?.contains(node)) {
      pressed.current = selection!.getRangeAt(0).cloneRange()
    }
  })

  useEffect(() => {
    document.addEventListener('mousedown', selectOn, true)
    document.addEventListener('mouseup', notePress)
    document.addEventListener('selectionchange', holdEnds)
    document.addEventListener('copy', drawAll)
    return () => {
      document.removeEventListener('mousedown', selectOn, true)
      document.removeEventListener('mouseup', notePress)
      document.removeEventListener('selectionchange', holdEnds)
      document.removeEventListener('copy', drawAll)
    }
  }, [])
}

/** Also a place in the text that was only pressed: a press with ⇧ elsewhere selects from there on. */
export function holdsSelectionEnd(element: Element): boolean {
  const { anchorNode, focusNode, isCollapsed } = document.getSelection() ?? {}
  // The caret of a field stands beside it.
  if (!anchorNode || !focusNode || (isCollapsed && !(anchorNode instanceof Text))) return false
  return element.contains(anchorNode) || element.contains(focusNode)
}
