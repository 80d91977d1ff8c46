import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { decodePng } from '../src/main/frame/local/png'
import { png } from '../src/main/frame/local/test-png'
import { PrShotStore } from '../src/main/github/shots/pr-shot-store'
import { shotDirOf } from '../src/main/github/shots/shot-files'
import type { BenchRow } from './row'

const PAIRS = 10
const [WIDTH, HEIGHT] = [2880, 1800]
const RGB = 2

/** As much in it as on a screen with text. `mark` changes a stretch of it. */
function screen(mark: number): Buffer {
  const lines = Array.from({ length: HEIGHT }, (_, y) => {
    // Each pixel is written as what it differs by from the one on its left.
    const line = new Uint8Array(1 + WIDTH * 3).fill(1, 0, 1)
    if (y % 40 < 24) for (let x = 300; x < WIDTH * 2; x += 7) line[x] = (x * y) % 251
    if (y > 600 && y < 700) line[900 + mark] = 90 + mark
    return line
  })
  return png([WIDTH, HEIGHT, 8, RGB], lines)
}

export const rows: BenchRow[] = [
  {
    name: 'ten pairs of pictures of 2,880 × 1,800 pixels until they are compared and shown, against decoding them',
    aim: 1.3,
    async prepare() {
      const folder = mkdtempSync(join(tmpdir(), 'shots-'))
      const worktree = join(folder, 'tree')
      mkdirSync(shotDirOf(worktree), { recursive: true })
      for (let pair = 0; pair < PAIRS; pair++) {
        for (const [at, side] of ['before', 'after'].entries()) {
          writeFileSync(join(shotDirOf(worktree), `${side}-${pair}.png`), screen(pair * 2 + at))
        }
      }
      let decoding = 0
      const decode = (file: Uint8Array) => {
        const started = performance.now()
        const image = decodePng(file)
        decoding += performance.now() - started
        return image
      }
      let whole = 0
      return {
        /** Both come from one road: decoding takes twice as long at one time as at another. */
        async bare() {
          decoding = 0
          const started = performance.now()
          // A new one remembers nothing.
          const { pairs } = await new PrShotStore(folder, decode).view('acme/shop', 7, worktree)
          whole = performance.now() - started
          if (pairs.some(({ diff }) => diff?.kind !== 'changed')) throw new Error('Not compared')
          return decoding
        },
        ours: async () => whole,
        async dispose() {
          rmSync(folder, { recursive: true })
        },
      }
    },
  },
]
