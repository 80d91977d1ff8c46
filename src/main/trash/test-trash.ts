import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { SessionEvent } from '../../shared/session/events'
import { normalizeRecord, type SessionRecord } from '../../shared/session/record'
import type { TrashRetention } from '../../shared/trash'
import type { GitRunner } from '../git/git-runner'
import { defaultRunner } from '../git/git-runner'
import { WorktreeManager } from '../git/worktree-manager'
import { EventLog } from '../session/event-log'
import { SessionStore } from '../stores/session-store'
import { TrashStore } from '../stores/trash-store'
import { TrashBook, type TrashRuntime } from './trash-book'

interface TestPlace {
  repo: string
  root: string
  folder: string
}

/**
 * The trash on real git and real files, started as the application starts it, for tests.
 * `step` is called before everything that changes something outside.
 */
export async function openTrash(
  { repo, root, folder }: TestPlace,
  step: (what: string) => void = () => {},
) {
  const stepping: GitRunner = (args, cwd, options) => {
    step(args.join(' '))
    return defaultRunner(args, cwd, options)
  }
  const announce = <T extends object>(target: T, ...names: (keyof T & string)[]) => {
    for (const name of names) {
      const act = (target[name] as (...args: unknown[]) => unknown).bind(target)
      const announced = (...args: unknown[]) => {
        step(`${target.constructor.name} ${name}`)
        return act(...args)
      }
      Object.assign(target, { [name]: announced })
    }
    return target
  }
  const worktrees = new WorktreeManager(root, stepping)
  const sessionStore = announce(new SessionStore(join(folder, 'sessions.json')), 'upsert', 'remove')
  const store = announce(new TrashStore(join(folder, 'trash.json')), 'add', 'remove')

  const events: SessionEvent[] = []
  const live = new Map<string, TrashRuntime>()
  const register = (record: SessionRecord) => {
    const session = {
      record,
      recordEvent: (event: SessionEvent) => events.push(event),
      restore: async () => {},
      syncCard: () => {},
    }
    live.set(record.id, session)
    return session
  }
  const groups = new Set<string>()
  const managers: string[] = []
  const set = { retention: null as TrashRetention, now: new Date('2026-12-30T12:00:00Z') }
  const logOf = (id: string) => join(folder, 'sessions', id)
  const book = new TrashBook<TrashRuntime>(
    { get: id => live.get(id), all: () => [...live.values()], register, publish: () => {} },
    {
      store,
      sessionStore,
      worktrees,
      logFor: id => new EventLog(join(logOf(id), 'events.jsonl')),
      historyOf: id => new EventLog(join(logOf(id), 'events.jsonl')).history(),
      discardLog: id => {
        step('discardLog')
        return rm(logOf(id), { recursive: true, force: true })
      },
      groupExists: id => groups.has(id),
      reviveGroup: async id => groups.add(id) && true,
      restoreManager: async (_, id) => managers.push(id),
      startSetup: () => {},
      publish: () => {},
      retention: () => set.retention,
      now: () => set.now,
    },
  )
  for (const record of await sessionStore.load()) register(record)
  await book.load(new Set(live.keys()))
  await book.start()

  return {
    book,
    events,
    groups,
    live,
    managers,
    set,
    sessionStore,
    store,
    worktrees,
    /** A session with a worktree, as a start leaves it. */
    async launch(name: string, more: Partial<SessionRecord> = {}): Promise<SessionRecord> {
      const { path } = await worktrees.create(repo, name)
      const record = normalizeRecord({
        id: `id-${name}`,
        name,
        repoPath: repo,
        worktreePath: path,
        state: 'waiting_input',
        updatedAt: set.now.toISOString(),
        ...more,
      })
      register(record)
      await sessionStore.upsert(record)
      return record
    },
    /** Moves a session here in the order that the application does. */
    async trash(record: SessionRecord, more: object = {}): Promise<void> {
      const gone = await worktrees.discard(record.repoPath, record.name, record.worktreePath)
      if (!gone.removed) throw new Error(gone.reason)
      const { removed, looseBranches, ...kept } = gone
      const entry = { record: structuredClone(record), heading: record.name, ...kept, ...more }
      const written = await book.add(entry)
      live.delete(record.id)
      if (written) await sessionStore.remove(record.id)
    },
  }
}
