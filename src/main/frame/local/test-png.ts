import { deflateSync } from 'node:zlib'

/** A picture from its header (width, height, depth, colour type, interlaced) and its filtered lines. */
export function png(
  header: number[],
  lines: ArrayLike<number>[],
  chunks: Record<string, number[]> = {},
): Buffer {
  const chunk = (name: string, data: Buffer) => {
    const size = Buffer.alloc(4)
    size.writeUInt32BE(data.length)
    return Buffer.concat([size, Buffer.from(name), data, Buffer.alloc(4)])
  }
  const [width = 0, height = 0, depth = 0, colour = 0, interlaced = 0] = header
  const head = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, depth, colour, 0, 0, interlaced])
  head.writeUInt32BE(width)
  head.writeUInt32BE(height, 4)
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', head),
    ...Object.entries(chunks).map(([name, data]) => chunk(name, Buffer.from(data))),
    chunk('IDAT', deflateSync(Buffer.concat(lines.map(line => Buffer.from(line))))),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/** One colour all over, with other ones at some pixels. */
export function plainPng(
  [width, height]: [number, number],
  colour: number[],
  pixels: [x: number, y: number, colour: number[]][] = [],
): Buffer {
  const lines = Array.from({ length: height }, () => [0, ...Array(width).fill(colour).flat()])
  for (const [x, y, other] of pixels) lines[y]!.splice(1 + x * 3, 3, ...other)
  return png([width, height, 8, 2], lines)
}
