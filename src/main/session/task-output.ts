import { constants } from 'node:fs'
import { type FileHandle, lstat, open } from 'node:fs/promises'

/** Each task that ends adds its copy to the log, and a server's output would soon fill it. */
export const MAX_OUTPUT_BYTES = 32 * 1024

/** The end of what a task wrote, from a whole line on. Null when the file can't be read. */
export async function readTaskOutput(
  path: string,
  limit: number = MAX_OUTPUT_BYTES,
): Promise<{ text: string; truncated: boolean } | null> {
  if (path === '') return null
  let file: FileHandle | undefined
  try {
    // The path comes from outside: a pipe would hold the read until somebody writes to it.
    if (!(await lstat(path)).isFile()) return null
    file = await open(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
    const { size } = await file.stat()
    const start = Math.max(0, size - limit)
    const bytes = await readRest(file, start, size - start)
    if (start === 0) return { text: bytes.toString('utf8'), truncated: false }
    return { text: bytes.toString('utf8', firstWhole(bytes)), truncated: true }
  } catch {
    return null
  } finally {
    await file?.close().catch(() => {})
  }
}

async function readRest(file: FileHandle, start: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length)
  let done = 0
  while (done < length) {
    const { bytesRead } = await file.read(bytes, done, length - done, start + done)
    if (bytesRead === 0) break
    done += bytesRead
  }
  return bytes.subarray(0, done)
}

/** Where the first whole line begins; without any, the first whole character. */
function firstWhole(bytes: Buffer): number {
  let from = bytes.indexOf('\n') + 1
  while (from < 3 && ((bytes[from] ?? 0) & 0xc0) === 0x80) from++
  return from
}
