import { redrawnAsPng } from './redrawn-as-png'

/** What the composer needs of the outside world for files, for one session. */
export interface AttachApi {
  /** Where a file lies on disk; the empty text for one that lies nowhere, such as a screenshot. */
  pathForFile(file: File): string
  /** Keeps a file that won't lie there for long among the session's own; null when that fails. */
  keep(path: string): Promise<string | null>
  /** Keeps an image without a place among the session's own files; null when that fails. */
  writeCopy(file: File): Promise<string | null>
  /** Asks the user; none when they cancel. */
  pick(): Promise<string[]>
  /** As an address that can be drawn; null when it can't be read. */
  readImage(path: string): Promise<string | null>
}

export function attachApi(sessionId: string): AttachApi {
  const api = window.quorl
  return {
    pathForFile: file => api.pathForFile(file),
    keep: path => api.keepAttachment(sessionId, path),
    async writeCopy(file) {
      // The copy is called .png, and whoever opens it takes it at its word.
      const image = file.type === 'image/png' ? file : ((await redrawnAsPng(file)) ?? file)
      return api.writeAttachmentCopy(sessionId, new Uint8Array(await image.arrayBuffer()))
    },
    pick: () => api.pickAttachments(),
    readImage: path => api.readImage(path),
  }
}
