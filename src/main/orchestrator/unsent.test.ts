import { cpSync, existsSync, rmSync } from 'node:fs'
import fs from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { t } from '../../shared/i18n'
import { writing } from '../../shared/session/test-events'
import { EventLog } from '../session/event-log'
import { engine } from '../session/test-kit'
import { UnsentBook } from '../session/unsent-book'
import { ledgersWritten } from '../stores/json-file'
import { SessionStore } from '../stores/session-store'
import { sessionHandlers } from './handlers'
import { testWorld, until } from './test-world'

const WORDS = 'true that the footer is built'

/** Copies the files of the sessions each time that one of them was written, replaced or taken away. */
function copyAtEachWrite(stateDir: string, to: string): string[] {
  const copies: string[] = []
  const { open, rename, rm } = fs
  const copy = () => {
    const place = join(to, `${copies.length}`)
    try {
      for (const part of ['sessions.json', 'sessions']) {
        cpSync(join(stateDir, part), join(place, part), { recursive: true })
      }
      copies.push(place)
    } catch {
      // Another file is on its way, and copies them all when it is there.
      rmSync(place, { recursive: true, force: true })
    }
  }
  const isOurs = (path: unknown) => String(path).startsWith(join(stateDir, 'sessions'))
  fs.rename = async (from, path) => {
    await rename(from, path)
    if (isOurs(path)) copy()
  }
  fs.rm = async (path, options) => {
    await rm(path, options)
    if (isOurs(path)) copy()
  }
  fs.open = async (path, ...more) => {
    const file = await open(path, ...more)
    const { appendFile } = file
    file.appendFile = async (...args) => {
      await appendFile.apply(file, args)
      if (isOurs(path)) copy()
    }
    return file
  }
  syncBuiltinESMExports()
  onTestFinished(() => {
    Object.assign(fs, { open, rename, rm })
    syncBuiltinESMExports()
  })
  return copies
}

/** Where the next start on these files finds the words. */
async function placesOf(stateDir: string, id: string): Promise<string[]> {
  const sessions = join(stateDir, 'sessions')
  const store = new SessionStore(join(stateDir, 'sessions.json'))
  const logFor = (of: string) => new EventLog(join(sessions, of, 'events.jsonl'), sessions)
  const { registry, dispose } = engine({ store, logFor })
  const row = (await store.load()).find(each => each.id === id)!
  const session = registry.register(row)
  await session.restore()
  const book = new UnsentBook(registry, of => join(sessions, of, 'unsent.json'))
  const events = await session.replayEvents()
  // Nobody read them, and they wait again.
  const isBack = events.some(({ event }) => 'text' in event && event.text === t.session.notRead)
  const places = {
    box: await book.get(id),
    held: session.record.pending,
    conversation: isBack ? [] : events,
  }
  await ledgersWritten()
  dispose()
  return Object.entries(places).flatMap(([name, holds]) =>
    JSON.stringify(holds).includes(WORDS) ? name : [],
  )
}

type Calls = ReturnType<typeof sessionHandlers>

test.each<[string, string, (calls: Calls, id: string) => unknown]>([
  ['sent', 'conversation', (calls, id) => calls.send(id, WORDS)],
  ['sent to nobody', 'held', (calls, id) => calls.send(id, WORDS)],
  ['given to the Autopilot', 'conversation', (calls, id) => calls.sendConcierge(id, WORDS)],
  ['run in the shell', 'conversation', (calls, id) => calls.runShell(id, WORDS)],
  ['held', 'held', (calls, id) => calls.addPending(id, WORDS)],
  [
    'held and run',
    'conversation',
    async (calls, id) => {
      await calls.addPending(id, WORDS)
      await calls.runPending(id)
    },
  ],
])(
  'killed between any two writes, words that were %s stand in one place',
  async (how, end, give) => {
    const world = testWorld({ turns: [{ steps: [{ say: 'Hi' }] }] })
    const { hub, launch, stop } = await world.open()
    const session = await launch()
    const { id } = session.record
    const calls = sessionHandlers(hub)
    if (how === 'sent to nobody') {
      await stop(session)
      // No other process comes to take them.
      vi.stubEnv('PATH', '/usr/bin:/bin')
    }
    if (how === 'given to the Autopilot') await calls.setConcierge(id, true)
    const kept = world.at(`sessions/${id}/unsent.json`)
    calls.saveUnsent(id, { ...writing(WORDS), shell: how === 'run in the shell' })
    await until(() => existsSync(kept))

    const copies = copyAtEachWrite(world.at(''), join(world.folder, 'copies'))
    const given = give(calls, id)
    // The window empties the box at once.
    calls.saveUnsent(id, writing(''))
    await given
    await until(() => !existsSync(kept))
    await until(() => !session.driver?.running || session.driver.idle)
    await session.recorded()
    await ledgersWritten()
    const places: string[][] = []
    for (const copy of [...copies]) places.push(await placesOf(copy, id))
    expect(places.filter(({ length }) => length !== 1)).toEqual([])
    expect(places.at(-1)).toEqual([end])
  },
)
