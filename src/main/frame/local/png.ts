import { inflateSync } from 'node:zlib'
import type { ImagePixels } from '../port'

const SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')
const MAX_PIXELS = 100_000_000

/** Samples a pixel, by colour type. */
const CHANNELS: Record<number, number> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 }

/** Where each of the seven passes of an interlaced picture starts, and how far it steps. */
const INTERLACED = [
  [0, 0, 8, 8],
  [4, 0, 8, 8],
  [0, 4, 4, 8],
  [2, 0, 4, 4],
  [0, 2, 2, 4],
  [1, 0, 2, 2],
  [0, 1, 1, 2],
] as const
const WHOLE = [[0, 0, 1, 1]] as const

interface Header {
  width: number
  height: number
  depth: number
  colour: number
  interlaced: boolean
}

/** The pixels as red, green, blue, alpha; null for anything but a sound PNG. */
export function decodePng(file: Uint8Array): ImagePixels | null {
  try {
    return decode(Buffer.from(file.buffer, file.byteOffset, file.byteLength))
  } catch {
    return null
  }
}

function decode(file: Buffer): ImagePixels | null {
  if (!file.subarray(0, 8).equals(SIGNATURE)) return null
  let header: Header | null = null
  let palette: Buffer = Buffer.alloc(0)
  let transparent: Buffer = Buffer.alloc(0)
  const data: Buffer[] = []
  for (let at = 8; at + 8 <= file.length; ) {
    const size = file.readUInt32BE(at)
    const kind = file.toString('latin1', at + 4, at + 8)
    const chunk = file.subarray(at + 8, at + 8 + size)
    if (kind === 'IHDR') header = readHeader(chunk)
    else if (kind === 'PLTE') palette = chunk
    else if (kind === 'tRNS') transparent = chunk
    else if (kind === 'IDAT') data.push(chunk)
    else if (kind === 'IEND') break
    at += 12 + size
  }
  const channels = header ? CHANNELS[header.colour] : undefined
  if (!header || !channels) return null
  if (header.width * header.height > MAX_PIXELS) return null

  const { width, height, depth, colour } = header
  const pixelBits = channels * depth
  const step = Math.max(1, pixelBits >> 3)
  const maxBytes = (Math.ceil((width * pixelBits) / 8) + 8) * height * 2 + 1024
  const raw = inflateSync(Buffer.concat(data), { maxOutputLength: maxBytes })
  const pixels = new Uint8Array(width * height * 4)
  const paint = painter(colour, depth, palette, transparent)

  let at = 0
  for (const [left, top, stepX, stepY] of header.interlaced ? INTERLACED : WHOLE) {
    const columns = Math.ceil((width - left) / stepX)
    const rows = Math.ceil((height - top) / stepY)
    if (columns <= 0 || rows <= 0) continue
    const lineBytes = Math.ceil((columns * pixelBits) / 8)
    let above: Uint8Array = new Uint8Array(lineBytes)
    for (let row = 0; row < rows; row++) {
      const line = raw.subarray(at + 1, at + 1 + lineBytes)
      if (line.length < lineBytes) return null
      unfilter(raw[at]!, line, above, step)
      for (let column = 0; column < columns; column++) {
        const target = ((top + row * stepY) * width + left + column * stepX) * 4
        paint(line, column, pixels, target)
      }
      above = line
      at += 1 + lineBytes
    }
  }
  return { width, height, data: pixels }
}

function readHeader(chunk: Buffer): Header {
  return {
    width: chunk.readUInt32BE(0),
    height: chunk.readUInt32BE(4),
    depth: chunk.readUInt8(8),
    colour: chunk.readUInt8(9),
    interlaced: chunk.readUInt8(12) === 1,
  }
}

/** Undoes a line's filter in place. */
function unfilter(filter: number, line: Uint8Array, above: Uint8Array, step: number): void {
  for (let i = 0; i < line.length; i++) {
    const left = i < step ? 0 : line[i - step]!
    const up = above[i]!
    const corner = i < step ? 0 : above[i - step]!
    let guess = 0
    if (filter === 1) guess = left
    else if (filter === 2) guess = up
    else if (filter === 3) guess = (left + up) >> 1
    else if (filter === 4) guess = nearest(left, up, corner)
    line[i] = line[i]! + guess
  }
}

function nearest(left: number, up: number, corner: number): number {
  const sum = left + up - corner
  const toLeft = Math.abs(sum - left)
  const toUp = Math.abs(sum - up)
  const toCorner = Math.abs(sum - corner)
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : corner
}

type Paint = (line: Uint8Array, column: number, pixels: Uint8Array, target: number) => void

function painter(colour: number, depth: number, palette: Buffer, transparent: Buffer): Paint {
  const bytes = depth === 16 ? 2 : 1
  const sample = (line: Uint8Array, index: number) => {
    if (depth >= 8) return line[index * bytes]!
    const bit = index * depth
    return (line[bit >> 3]! >> (8 - depth - (bit & 7))) & ((1 << depth) - 1)
  }
  const set = (pixels: Uint8Array, at: number, r: number, g: number, b: number, a: number) => {
    pixels[at] = r
    pixels[at + 1] = g
    pixels[at + 2] = b
    pixels[at + 3] = a
  }
  if (colour === 3) {
    return (line, column, pixels, at) => {
      const index = sample(line, column)
      const alpha = transparent[index] ?? 255
      set(pixels, at, palette[index * 3]!, palette[index * 3 + 1]!, palette[index * 3 + 2]!, alpha)
    }
  }
  if (colour === 0 || colour === 4) {
    const scale = depth < 8 ? 255 / ((1 << depth) - 1) : 1
    const channels = CHANNELS[colour]!
    return (line, column, pixels, at) => {
      const grey = sample(line, column * channels) * scale
      const alpha = colour === 4 ? sample(line, column * 2 + 1) : 255
      set(pixels, at, grey, grey, grey, alpha)
    }
  }
  const channels = CHANNELS[colour]!
  return (line, column, pixels, at) => {
    const first = column * channels
    const alpha = colour === 6 ? sample(line, first + 3) : 255
    set(pixels, at, sample(line, first), sample(line, first + 1), sample(line, first + 2), alpha)
  }
}
