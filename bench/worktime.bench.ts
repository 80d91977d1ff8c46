import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { projectFolders } from '../src/main/accounts/transcript-path'
import { WorktimeBook } from '../src/main/worktime/worktime-book'
import type { BenchRow } from './row'
import { FRAME_MS } from './tasks'

const BYTES = 100_000_000
const FILES = 20

export const rows: BenchRow[] = [
  {
    name: 'the event loop’s delay (99%) while 100 MB of old transcripts are read for the work hours, against a frame',
    aim: 1,
    async prepare() {
      const home = realpathSync(mkdtempSync(join(tmpdir(), 'vantrel-worktime-')))
      const worktreePath = join(home, 'tea')
      const projects = join(home, 'projects')
      const folder = join(projects, projectFolders(worktreePath)[0])
      mkdirSync(folder, { recursive: true })
      const text = transcript(BYTES / FILES)
      for (let i = 0; i < FILES; i++) writeFileSync(join(folder, `${i}.jsonl`), text)
      const source = {
        roots: [projects],
        worktrees: [{ sessionId: 's', worktreePath, repoPath: '/code/tea' }],
      }
      let round = 0
      return {
        async ours() {
          const book = new WorktimeBook({
            file: join(home, `${round++}.jsonl`),
            repoOf: async () => 'acme/tea',
            now: Date.now,
            newId: String,
          })
          const delay = monitorEventLoopDelay({ resolution: 1 })
          delay.enable()
          await book.importPast(source)
          delay.disable()
          if ((await book.spans()).length === 0) throw new Error('Nothing was imported')
          return delay.percentile(99) / 1e6
        },
        bare: async () => FRAME_MS,
        dispose: () => rmSync(home, { recursive: true }),
      }
    },
  },
]

const OUTPUT = 'ok 12 src/cart/total.ts "every line of a build is like this one"\n'

/** As `claude` writes it: an instruction, then tools whose results are mostly short and seldom long. */
function transcript(bytes: number): string {
  const lines: string[] = []
  for (let i = 0, size = 0; size < bytes; i++) {
    const timestamp = new Date(Date.parse('2026-06-01') + i * 5000).toISOString()
    const text = OUTPUT.repeat(i % 100 === 1 ? 2000 : i % 10 === 1 ? 100 : 10)
    const content =
      i % 50 === 0
        ? 'Do the next thing'
        : [{ type: 'tool_result', tool_use_id: `t${i}`, content: text }]
    const type = i % 2 === 0 && i % 50 !== 0 ? 'assistant' : 'user'
    const line = JSON.stringify({ type, timestamp, uuid: `u${i}`, message: { content } })
    lines.push(line)
    size += line.length + 1
  }
  return `${lines.join('\n')}\n`
}
