import { type DragEvent, useState } from 'react'
import { isFileDrag } from '../dnd/file-drag'
import { isModalOpen } from '../modal/open-dialogs'

/** Files may be dropped anywhere on a session's screen. `dropping`: they are held over it now. */
export function usePageDrop(open: boolean, onFiles: (files: File[]) => void) {
  const [over, setOver] = useState(false)
  // A box that goes under a drag takes this along, and no other event would end it.
  if (over && !open) setOver(false)

  const counts = ({ dataTransfer, target }: DragEvent) =>
    open &&
    isFileDrag(dataTransfer) &&
    // Dialogs and the branch's drawer are drawn from here too, and take nothing.
    !isModalOpen() &&
    !(target instanceof Element && target.closest('[data-sub="drawer"]'))

  return {
    dropping: over && open,
    handlers: {
      onDragOver(event: DragEvent) {
        const taken = counts(event)
        setOver(taken)
        if (taken) event.preventDefault()
      },
      onDragLeave(event: DragEvent) {
        const to = event.relatedTarget
        if (!(to instanceof Node && event.currentTarget.contains(to))) setOver(false)
      },
      onDrop(event: DragEvent) {
        setOver(false)
        const { files } = event.dataTransfer
        // The composer takes those that fall on itself.
        if (event.defaultPrevented || !counts(event) || files.length === 0) return
        event.preventDefault()
        onFiles([...files])
      },
    },
  }
}
