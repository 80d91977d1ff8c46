import { createReadStream } from 'node:fs'

const LINE_FEED = 0x0a

/**
 * Reads a text file line by line, a small piece at a time: the sessions live on the same thread, and
 * the files may hold gigabytes.
 */
export async function eachLine(path: string, take: (line: string) => void): Promise<void> {
  /** A line's beginning, from the pieces before. */
  let begun: Buffer[] = []
  for await (const piece of createReadStream(path) as AsyncIterable<Buffer>) {
    let start = 0
    for (let feed = piece.indexOf(LINE_FEED); feed >= 0; feed = piece.indexOf(LINE_FEED, start)) {
      // Line by line: a text of a whole piece costs several times as much.
      const rest = piece.subarray(start, feed)
      take((begun.length > 0 ? Buffer.concat([...begun, rest]) : rest).toString())
      begun = []
      start = feed + 1
    }
    if (start < piece.length) begun.push(piece.subarray(start))
  }
  take(Buffer.concat(begun).toString())
}
