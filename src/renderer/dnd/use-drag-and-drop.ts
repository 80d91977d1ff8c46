import { type DragEvent, type PointerEvent, useRef, useState } from 'react'
import type { DragKind } from './drag-kind'

interface DropOptions {
  /** What the parent knows to be dragged: the payload itself can't be read before the drop. */
  draggingId?: string | null
  /** Without it nothing is accepted. */
  canAcceptDrop?(id: string): boolean
  onDropItem?(id: string): void
}

/** `over` is true while a drop here would mean something. */
export function useDropTarget(kind: DragKind, options: DropOptions) {
  const [over, setOver] = useState(false)
  const accepts = (id: string | null | undefined): id is string =>
    !!id && options.canAcceptDrop?.(id) === true

  return {
    over,
    onDragOver(event: DragEvent) {
      if (!kind.is(event.dataTransfer) || !accepts(options.draggingId)) return
      // Without this no drop ever comes.
      event.preventDefault()
      event.dataTransfer.dropEffect = 'move'
      setOver(true)
    },
    onDragLeave(event: DragEvent) {
      const to = event.relatedTarget
      if (!(to instanceof Node && event.currentTarget.contains(to))) setOver(false)
    },
    onDrop(event: DragEvent) {
      setOver(false)
      // Not the parent's id: the cards may have been pushed anew in the meantime.
      const id = kind.read(event.dataTransfer)
      if (!accepts(id)) return
      event.preventDefault()
      event.stopPropagation()
      options.onDropItem?.(id)
    },
    onDragEnd() {
      setOver(false)
    },
  }
}

interface DragOptions extends DropOptions {
  id: string
  draggable: boolean
  /**
   * Told the id at the start and null at the end. A drop that takes the dragged element off the page
   * brings no end: whoever handles such a drop forgets the id itself.
   */
  onDragStateChange?(id: string | null): void
}

/**
 * For an element that is dragged and dropped upon; `handlers` are spread on it. A control inside with
 * `draggable={false}` can be pressed without the element moving.
 */
export function useDragAndDrop(kind: DragKind, options: DragOptions) {
  const [grabbed, setGrabbed] = useState(false)
  const onControl = useRef(false)
  const { over, onDragEnd, ...target } = useDropTarget(kind, options)
  return {
    grabbed,
    over,
    handlers: {
      ...target,
      draggable: options.draggable,
      onPointerDown({ target }: PointerEvent) {
        // Browsers drag the element around such a control all the same.
        onControl.current =
          target instanceof Element &&
          target.closest('[draggable]')?.matches('[draggable="false"]') === true
      },
      onDragStart(event: DragEvent) {
        // Something of a dialog that was opened from here, such as selected text.
        if (event.target !== event.currentTarget) return
        if (onControl.current) {
          event.preventDefault()
          return
        }
        kind.set(event.dataTransfer, options.id)
        setGrabbed(true)
        options.onDragStateChange?.(options.id)
      },
      onDragEnd() {
        setGrabbed(false)
        onDragEnd()
        options.onDragStateChange?.(null)
      },
    },
  }
}
