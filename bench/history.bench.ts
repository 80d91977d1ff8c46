import { createWriteStream, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { finished } from 'node:stream/promises'
import { EventLog } from '../src/main/session/event-log'
import { historyReply } from '../src/main/team/command/history-reply'
import type { BenchRow } from './row'

const LOG_BYTES = 100 * 1024 * 1024
/** A longer pause is seen in the window. */
const FRAME_MS = 16

/** A session's long record, as it is after months. */
async function longLog() {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-history-'))
  const path = join(folder, 'events.jsonl')
  const file = createWriteStream(path)
  const output = 'const theme = read(store) // 設定を読む\n'.repeat(60)
  for (let written = 0, n = 0; written < LOG_BYTES; n++) {
    const events = [
      { kind: 'assistant_text', text: `Step ${n}: the theme is read from the store` },
      { kind: 'tool_use', id: `t${n}`, name: 'Bash', input: { command: `cat src/${n}.ts` } },
      { kind: 'tool_result', toolUseId: `t${n}`, content: output, isError: false },
    ]
    const lines = events.map(event => `${JSON.stringify(event)}\n`).join('')
    written += Buffer.byteLength(lines)
    file.write(lines)
  }
  file.end()
  await finished(file)
  const log = new EventLog(path)
  return {
    path,
    search: () => historyReply(visit => log.scan(visit), 'search', 'step 1234:', null),
    dispose: () => rmSync(folder, { recursive: true, force: true }),
  }
}

export const rows: BenchRow[] = [
  {
    name: 'vantrel history search over a log of 100 MB, against reading and parsing it',
    aim: 2,
    async prepare() {
      const { path, search, dispose } = await longLog()
      return {
        dispose,
        ours: search,
        async bare() {
          for (const line of readFileSync(path, 'utf8').split('\n')) if (line) JSON.parse(line)
        },
      }
    },
  },
  {
    name: `the 99th percentile of the pauses meanwhile, against a frame of ${FRAME_MS} ms`,
    aim: 1,
    async prepare() {
      const { search, dispose } = await longLog()
      return {
        dispose,
        async ours() {
          const pauses = monitorEventLoopDelay({ resolution: 1 })
          pauses.enable()
          await search()
          pauses.disable()
          return pauses.percentile(99) / 1e6
        },
        bare: async () => FRAME_MS,
      }
    },
  },
]
