import { isImagePath, isPassing } from '../../../shared/attachments'
import { t } from '../../../shared/i18n'
import type { AttachApi } from './attach-api'

interface TakenFile {
  path: string
  /** The image itself, to draw its thumbnail from. */
  image: File | null
}

/**
 * Finds or makes the path of each pasted or dropped file. What has none is left out, and `failure`
 * says why the last of those was.
 */
export async function takeFiles(
  files: File[],
  api: AttachApi,
): Promise<{ taken: TakenFile[]; failure: string | null }> {
  const taken: TakenFile[] = []
  let failure: string | null = null
  for (const file of files) {
    const isImage = file.type.startsWith('image/')
    const found = pathOf(file, api)
    const kept = isPassing(found)
      ? await api.keep(found).catch(() => null)
      : found === '' && isImage && (await api.writeCopy(file).catch(() => null))
    const path = kept || found
    if (path) taken.push({ path, image: isImage ? file : null })
    else failure = isImage ? t.chat.pasteCopyFailed : t.chat.pasteNoEntity
  }
  return { taken, failure }
}

function pathOf(file: File, api: AttachApi): string {
  try {
    return api.pathForFile(file)
  } catch (error) {
    console.error(error)
    return ''
  }
}

/** The files that the user chose in the system's dialog, each with its thumbnail. */
export async function pickFiles(api: AttachApi): Promise<{ path: string; url: string | null }[]> {
  const picked: { path: string; url: string | null }[] = []
  for (const path of await api.pick()) {
    const url = isImagePath(path) ? await api.readImage(path).catch(() => null) : null
    picked.push({ path, url })
  }
  return picked
}
