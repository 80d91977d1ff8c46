import { t } from './i18n'

// Only text reaches `claude`: attached files stand as paths at the end of the instruction, and are
// split off again wherever the instruction is shown.

const IMAGE_MIME = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['bmp', 'image/bmp'],
  ['svg', 'image/svg+xml'],
  ['avif', 'image/avif'],
])

const ATTACHMENT_LINE = /^`(\/[^`]+)`$/

/** The media type of an image that the window can draw; null for every other file. */
export function imageMime(path: string): string | null {
  const dot = path.lastIndexOf('.')
  return dot > 0 ? (IMAGE_MIME.get(path.slice(dot + 1).toLowerCase()) ?? null) : null
}

export function isImagePath(path: string): boolean {
  return imageMime(path) !== null
}

/**
 * A Mac deletes a screenshot that was dragged out of its preview as soon as that closes, and the
 * Simulator a picture as soon as it was dropped.
 */
export function isPassing(path: string): boolean {
  return /^(?:\/private)?\/(?:tmp|var\/tmp|var\/folders)\/|\/TemporaryItems\//.test(path)
}

export function baseName(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1)
}

/** A path that holds a backquote is written bare, and so is never read back as an attachment. */
export function foldAttachments(body: string, paths: string[]): string {
  const lines = paths.map(path => (path.includes('`') ? path : `\`${path}\``)).join('\n')
  return [body.trim(), lines].filter(Boolean).join('\n\n')
}

/** Only the paths at the very end are attachments: those within the text the person typed. */
export function splitAttachments(text: string): { body: string; paths: string[] } {
  const lines = text.split('\n')
  const paths: string[] = []
  while (lines.length > 0) {
    const line = lines.at(-1)?.trim() ?? ''
    const path = ATTACHMENT_LINE.exec(line)?.[1]
    if (path !== undefined) paths.unshift(path)
    else if (line !== '' || paths.length === 0) break
    lines.pop()
  }
  return { body: paths.length === 0 ? text : lines.join('\n').trimEnd(), paths }
}

function describeAttachments(paths: string[]): string {
  if (paths.length === 0) return ''
  return paths.every(isImagePath) ? t.chat.images(paths.length) : t.chat.files(paths.length)
}

/** What an instruction is named by: its text, or the count of its attachments. */
export function summaryText(text: string): string {
  const { body, paths } = splitAttachments(text)
  return body.trim() || describeAttachments(paths)
}
