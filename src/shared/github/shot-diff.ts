import type { DiffBox, ShotDifference } from './pr-shots'

export interface ShotImage {
  width: number
  height: number
  /** Four bytes a pixel, rows from the top. The last one of the four isn't compared. */
  data: Uint8Array
}

/** What the colours of a pixel may differ by in sum: as much as a rendering varies by itself. */
const TOLERANCE = 24
/** Pixels are gathered into squares, so that a changed word is one place and not a hundred. */
const CELL = 16
const MAX_BOXES = 8

/** In cells; the last column and row don't belong to it. */
interface CellBox {
  c0: number
  r0: number
  c1: number
  r1: number
}

/** Where two pictures of the same screen differ. */
export function shotDiff(before: ShotImage, after: ShotImage): ShotDifference {
  const { width, height } = before
  if (width !== after.width || height !== after.height) return { kind: 'size' }
  const cols = Math.ceil(width / CELL)
  const rows = Math.ceil(height / CELL)
  const boxes = cellBoxes(changedCells(before, after, cols, rows), cols, rows)
  if (boxes.length === 0) return { kind: 'same' }
  const size = ({ c0, r0, c1, r1 }: CellBox) => (c1 - c0) * (r1 - r0)
  const largest = boxes.toSorted((a, b) => size(b) - size(a)).slice(0, MAX_BOXES)
  const toFractions = ({ c0, r0, c1, r1 }: CellBox): DiffBox => ({
    x: (c0 * CELL) / width,
    y: (r0 * CELL) / height,
    w: (Math.min(c1 * CELL, width) - c0 * CELL) / width,
    h: (Math.min(r1 * CELL, height) - r0 * CELL) / height,
  })
  return { kind: 'changed', boxes: largest.map(toFractions), areas: boxes.length }
}

function changedCells(before: ShotImage, after: ShotImage, cols: number, rows: number): Uint8Array {
  const cells = new Uint8Array(cols * rows)
  const { width, height } = before
  const [a, b] = [before.data, after.data]
  // Most pixels are equal, and as whole numbers they are told apart four times as fast.
  const [wholeA, wholeB] = [wholePixels(a), wholePixels(b)]
  for (let y = 0, pixel = 0; y < height; y++) {
    const row = Math.floor(y / CELL) * cols
    for (let x = 0; x < width; x++, pixel++) {
      if (wholeA[pixel] === wholeB[pixel]) continue
      const at = pixel * 4
      const sum =
        Math.abs(a[at]! - b[at]!) +
        Math.abs(a[at + 1]! - b[at + 1]!) +
        Math.abs(a[at + 2]! - b[at + 2]!)
      if (sum > TOLERANCE) cells[row + Math.floor(x / CELL)] = 1
    }
  }
  return cells
}

function wholePixels(data: Uint8Array): Uint32Array {
  const aligned = data.byteOffset % 4 === 0 ? data : data.slice()
  return new Uint32Array(aligned.buffer, aligned.byteOffset, aligned.byteLength >> 2)
}

/** The regions of marked cells. Cells that touch at a corner belong together. */
export function cellBoxes(marked: ArrayLike<unknown>, cols: number, rows: number): CellBox[] {
  const seen = new Uint8Array(cols * rows)
  const boxes: CellBox[] = []
  for (let start = 0; start < seen.length; start++) {
    if (!marked[start] || seen[start]) continue
    const box = { c0: cols, r0: rows, c1: 0, r1: 0 }
    const open = [start]
    seen[start] = 1
    for (let cell = open.pop(); cell !== undefined; cell = open.pop()) {
      const row = Math.floor(cell / cols)
      const col = cell % cols
      box.c0 = Math.min(box.c0, col)
      box.r0 = Math.min(box.r0, row)
      box.c1 = Math.max(box.c1, col + 1)
      box.r1 = Math.max(box.r1, row + 1)
      for (let r = Math.max(0, row - 1); r <= Math.min(rows - 1, row + 1); r++) {
        for (let c = Math.max(0, col - 1); c <= Math.min(cols - 1, col + 1); c++) {
          const next = r * cols + c
          if (!marked[next] || seen[next]) continue
          seen[next] = 1
          open.push(next)
        }
      }
    }
    boxes.push(box)
  }
  return boxes
}
