import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { splitLines } from '../src/main/driver/process-spawner'
import { createPtySpawner } from '../src/main/session/pty-spawner'
import { SessionTerminal } from '../src/main/session/session-terminal'
import type { BenchRow } from './row'

const MB = 1_000_000
const FRAME_MS = 16

/** The shortest time between two messages of a terminal that prints without end. */
async function shortestGap(bytes: number): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
  const shell = join(folder, 'shell')
  const script = `#!/bin/sh\nhead -c ${bytes} /dev/zero | tr '\\0' x\nread line\n`
  writeFileSync(shell, script, { mode: 0o755 })
  const { SHELL } = process.env
  process.env.SHELL = shell
  const sent: number[] = []
  let printed = 0
  await new Promise<void>(resolve => {
    const terminal = new SessionTerminal({
      spawn: createPtySpawner(),
      onData: chunk => {
        sent.push(performance.now())
        printed += chunk.length
        if (printed < bytes) return
        terminal.dispose()
        resolve()
      },
      onExit: () => {},
    })
    terminal.open({ cwd: folder, cols: 80, rows: 24 })
  })
  if (SHELL === undefined) delete process.env.SHELL
  else process.env.SHELL = SHELL
  rmSync(folder, { recursive: true })
  // The first message is the empty scrollback.
  return Math.min(...sent.slice(2).map((at, n) => at - sent[n + 1]!))
}

export const rows: BenchRow[] = [
  {
    name: 'one line of 30 MB in pieces of 4 KB, against joining them',
    aim: 4,
    async prepare() {
      // Made apart, as they come from a pipe: no two are one text in memory.
      const pieces = Array.from({ length: 7500 }, (_, n) => `${n}`.padEnd(4000, 'x'))
      return {
        async ours() {
          let length = 0
          const split = splitLines(line => {
            length = line.length
          })
          for (const piece of pieces) split(piece)
          split('\n')
          if (length !== 30 * MB) throw new Error(`The line has ${length} characters`)
        },
        async bare() {
          pieces.join('').length
        },
      }
    },
  },
  {
    name: 'a terminal that prints 100 MB: a frame, against the shortest time between two messages',
    aim: 1,
    async prepare() {
      const gap = await shortestGap(100 * MB)
      return { ours: async () => FRAME_MS, bare: async () => gap }
    },
  },
]
