import { carries } from './drag-kind'

/** Files can be told by their type only: the list of them stays empty until the drop. */
export function isFileDrag(data: Pick<DataTransfer, 'types'> | null): boolean {
  return carries(data, 'Files')
}

/**
 * A file dropped where nothing takes it is left alone, instead of replacing the page. Gives back
 * what ends it.
 */
export function blockStrayDrops(target: Window): () => void {
  const refuse = (event: DragEvent) => {
    // Another effect would make a drop fail that somebody has already accepted.
    if (event.defaultPrevented || !event.dataTransfer || !isFileDrag(event.dataTransfer)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'none'
  }
  target.addEventListener('dragover', refuse)
  target.addEventListener('drop', refuse)
  return () => {
    target.removeEventListener('dragover', refuse)
    target.removeEventListener('drop', refuse)
  }
}
