import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { serialize } from 'node:v8'
import { ContextBook } from '../src/main/session/context-book'
import { DriverEvents } from '../src/main/session/driver-events'
import { EventLog } from '../src/main/session/event-log'
import { LifecycleBook } from '../src/main/session/lifecycle-book'
import { ModelBook } from '../src/main/session/model-book'
import { ParallelBook } from '../src/main/session/parallel-book'
import { PermissionBook } from '../src/main/session/permission-book'
import { SessionRegistry } from '../src/main/session/registry'
import { restoreSessions } from '../src/main/session/restore-sessions'
import { SlashCommandBook } from '../src/main/session/slash-command-book'
import { FakeDriver, record } from '../src/main/session/test-kit'
import { SessionTransitions } from '../src/main/session/transitions'
import { TurnBook } from '../src/main/session/turn-book'
import type { SessionEvent } from '../src/shared/session/events'
import { conversation } from './conversation'
import type { BenchRow } from './row'

function folderOfLogs(counts: number[]) {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
  const paths = counts.map((count, i) => {
    const path = join(folder, `s${i}`, 'events.jsonl')
    mkdirSync(dirname(path))
    const lines = conversation(count).map(event => JSON.stringify(event))
    writeFileSync(path, `${lines.join('\n')}\n`)
    return path
  })
  return { folder, paths, dispose: () => rmSync(folder, { recursive: true }) }
}

function engine(folder: string) {
  const registry: SessionRegistry = new SessionRegistry({
    store: { upsert: async () => {} },
    logFor: id => new EventLog(join(folder, id, 'events.jsonl'), folder),
    // The window lives in another process: whatever is pushed is copied.
    push: (...args: unknown[]) => {
      serialize(args)
    },
    groupNameOf: () => null,
    modelLabel: session => models.labelFor(session),
    accountLabel: () => null,
    setBadge: () => {},
    setAwake: () => {},
  })
  const models = new ModelBook(registry, {
    defaultModel: 'opus',
    initial: [],
    persistModels: () => {},
  })
  const transitions = new SessionTransitions(registry)
  const none = () => []
  const events = new DriverEvents({
    registry,
    lifecycle: new LifecycleBook(registry, transitions, { started: none, lost: none }),
    turns: new TurnBook(registry, transitions, { starters: none, holders: none, listeners: none }),
    permissions: new PermissionBook(registry, transitions),
    slashCommands: new SlashCommandBook(registry, {
      push: () => {},
      initial: {},
      persist: () => {},
    }),
    context: new ContextBook(registry),
    parallel: new ParallelBook(registry, transitions),
  })
  return { registry, events }
}

const SESSIONS = 100
const BUSY = 20
const EVERY_MS = 100
const FRAME_MS = 16

export const rows: BenchRow[] = [
  {
    name: 'restoring 60 sessions, against reading and JSON.parse of their logs',
    aim: 1.6,
    async prepare() {
      const counts = Array.from({ length: 60 }, (_, i) => (i < 6 ? 10_000 : 1000))
      const { folder, paths, dispose } = folderOfLogs(counts)
      return {
        async ours() {
          const { registry } = engine(folder)
          await restoreSessions(paths.map((_, i) => registry.register(record(`s${i}`))))
        },
        async bare() {
          for (const path of paths) {
            const text = await readFile(path, 'utf8')
            for (const line of text.trimEnd().split('\n')) JSON.parse(line)
          }
        },
        dispose,
      }
    },
  },
  {
    name: 'the packed history of 10000 events, against reading its copy',
    async prepare() {
      const { paths, dispose } = folderOfLogs([10_000])
      const [path = ''] = paths
      const log = new EventLog(path)
      await log.replayForScreenPacked()
      await new Promise(setImmediate)
      await log.idle()
      return {
        ours: () => log.replayForScreenPacked(),
        async bare() {
          readFileSync(join(dirname(path), 'screen.jsonl'))
        },
        dispose,
      }
    },
  },
  {
    name: `${SESSIONS} sessions, ${BUSY} of them with ten events a second: the event loop’s delay (99%), against a frame`,
    aim: 1,
    async prepare() {
      const { folder, dispose } = folderOfLogs([])
      const { registry, events } = engine(folder)
      const reports = Array.from({ length: SESSIONS }, (_, i) => {
        const session = registry.register(record(`s${i}`, { state: 'running' }))
        const driver = new FakeDriver()
        session.driver = driver
        for (const event of conversation(200)) session.recordEvent(event)
        return events.driverCallbacks(session, driver)
      })
      await registry.recorded()
      const next = conversation(10_000)
      return {
        async ours() {
          const delay = monitorEventLoopDelay({ resolution: 1 })
          const timers = reports.slice(0, BUSY).map(({ onEvent }, i) => {
            let at = i * 7
            return setInterval(() => onEvent(next[at++ % next.length] as SessionEvent), EVERY_MS)
          })
          delay.enable()
          await pause(3000)
          delay.disable()
          for (const timer of timers) clearInterval(timer)
          return delay.percentile(99) / 1e6
        },
        bare: async () => FRAME_MS,
        async dispose() {
          await registry.recorded()
          dispose()
        },
      }
    },
  },
]
