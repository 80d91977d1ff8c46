import { type ClipboardEvent, type DragEvent, useRef, useState } from 'react'
import { t } from '../../../shared/i18n'
import { isFileDrag } from '../../dnd/file-drag'
import { useToast } from '../../toast/Toasts'
import type { AttachApi } from '../attachments/attach-api'
import { pickFiles, takeFiles } from '../attachments/take-files'
import { type Draft, withFiles } from './draft'

interface Box {
  draft: Draft
  attach?: AttachApi
  shell: boolean
}

/** How files get into a draft: pasted, dropped on the box or the page, or chosen. */
export function useAttaching({ draft, attach, shell }: Box) {
  const notify = useToast()
  const [dragging, setDragging] = useState(false)
  const api = shell ? undefined : attach
  const arriving = useRef(new Set<Promise<boolean>>())

  /** Adds what `find` comes back with, unless the message it was meant for is gone by then. */
  const add = async <Found>(
    find: Promise<Found>,
    toItems: (found: Found) => { path: string; url: string | null }[],
  ): Promise<boolean> => {
    const { epoch } = draft.get()
    const found = await find
    if (draft.get().epoch !== epoch) return false
    const items = toItems(found)
    if (items.length > 0) draft.change(now => withFiles(now, items))
    return true
  }

  const follow = (added: Promise<boolean>) => {
    const settled = added.catch(() => false)
    arriving.current.add(settled)
    void settled.then(() => arriving.current.delete(settled))
  }

  const take = (files: File[]) => {
    if (shell) return notify('error', t.chat.shell.noAttach)
    if (api) follow(store(files, api))
  }

  /** Answers whether all of them are there. */
  const store = async (files: File[], api: AttachApi): Promise<boolean> => {
    let failure: string | null = null
    const added = await add(takeFiles(files, api), found => {
      failure = found.failure
      return found.taken.map(({ path, image }) => ({
        path,
        url: image && URL.createObjectURL(image),
      }))
    })
    if (added && failure) notify('error', failure)
    return failure === null
  }

  return {
    /** Files are held over the box. */
    dragging,
    take,
    /** Settles once all that was chosen or pasted is there, with whether it is; null when nothing is on its way. */
    stored(): Promise<boolean> | null {
      const all = [...arriving.current]
      return all.length === 0 ? null : Promise.all(all).then(each => each.every(Boolean))
    },
    pick() {
      if (api) follow(add(pickFiles(api), found => found))
    },
    remove(id: number) {
      const { attached } = draft.get()
      release(attached.find(item => item.id === id)?.url)
      draft.change(now => ({ ...now, attached: now.attached.filter(item => item.id !== id) }))
    },
    /** For the moment at which none of them is shown any more. */
    release() {
      for (const { url } of draft.get().attached) release(url)
    },
    handlers: {
      onPaste(event: ClipboardEvent) {
        const { files } = event.clipboardData
        // Some applications put a picture of the text beside the text.
        if (files.length === 0 || event.clipboardData.getData('text/plain') !== '') return
        if (!api && !shell) return
        event.preventDefault()
        take([...files])
      },
      onDragOver(event: DragEvent) {
        if (!api || !isFileDrag(event.dataTransfer)) return
        event.preventDefault()
        setDragging(true)
      },
      onDragLeave: () => setDragging(false),
      onDrop(event: DragEvent) {
        setDragging(false)
        const { files } = event.dataTransfer
        if (!api || !isFileDrag(event.dataTransfer) || files.length === 0) return
        event.preventDefault()
        take([...files])
      },
    },
  }
}

/** Images drawn from memory stay there until they are let go. */
function release(url: string | null | undefined): void {
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url)
}
