import { vi } from 'vitest'
import { PLAIN_PLAN, type Workflow } from '../../../shared/concierge/workflow'
import type { SessionEvent, TeamLetter } from '../../../shared/session/events'
import { result, said } from '../../../shared/session/samples'
import type { TeamLedgerEntry } from '../../../shared/team/ledger-entry'
import { type AiResult, type MemberRunRecord, readRun } from '../../../shared/team/member-run'
import { fakeGithub } from '../../concierge/test-github'
import type { SpecAnswer } from '../../digest/catchup-book'
import type { SessionRuntime } from '../../session/runtime'
import { engine } from '../../session/test-kit'
import { TurnBook } from '../../session/turn-book'
import { refusalOf } from '../letters'
import type { TeamMates } from '../mates'
import { MemberRunBook, type MemberRunDeps } from './member-run-book'

const MINUTE = 60_000

/** A manager and one member over a pretended GitHub. The clock is the test's. */
export function testRun() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const world = engine()
  const { hub, gh, prsOf } = fakeGithub()
  const start = (id: string) =>
    world.start({ id, groupId: 'g', title: id, worktreePath: `/${id}`, name: id }).session
  const manager = start('boss')
  const member = start('m1')
  for (const { card } of [manager, member]) card.title = card.sessionId
  const letters: (TeamLetter & { to: string; held: boolean })[] = []
  const watched: unknown[][] = []
  const reviews: { answer(result: AiResult): void; signal: AbortSignal }[] = []
  const team = {
    /** Chosen for each assignment; null: that fails. */
    skills: {} as Partial<Workflow> | null,
    routed: Promise.resolve(),
    /** What the reviewer says at once; null: `reviews` is answered by the test. */
    review: { kind: 'none', head: '' } as AiResult | null,
    resumeAt: null as number | null,
    /** The manager has read what the member wrote, and ended its turn. */
    hasLeftIt: false,
    origin: 'acme/app',
    entry: null as TeamLedgerEntry | null,
    begun: 0,
    /** Answers each page that was asked for. */
    pages: [] as ((page: SpecAnswer) => void)[],
    branch: 'vantrel/m1',
    /** Until then nothing more of a run gets there. */
    disk: null as Promise<void> | null,
  }

  const mates: TeamMates = {
    isManager: session => session === manager,
    managerOf: session => (session === manager || manager.disposed ? null : manager),
    membersOf: () => [member],
    leaderOf: () => manager,
  }
  const ledger: MemberRunDeps['ledger'] = {
    open(entry) {
      team.entry = { end: null, stoppedAt: null, ...entry } as TeamLedgerEntry
      team.begun++
    },
    patch: (_, change) => void Object.assign(team.entry ?? {}, change),
    current: () => team.entry,
  }
  const post: MemberRunDeps['letters'] & { release(target: SessionRuntime): void } = {
    next: () => ({ kind: 'rest', on: null }),
    deliver(target, sent, { lasting = false } = {}) {
      const reason = refusalOf(target)
      if (reason !== null && (reason === 'gone' || !lasting)) return { ok: false, reason }
      const held =
        team.resumeAt !== null ||
        target.record.state !== 'waiting_input' ||
        target.snapshot.teamInbox.length > 0
      letters.push(...sent.map(letter => ({ ...letter, to: target.record.id, held })))
      if (held) for (const letter of sent) target.recordEvent({ kind: 'team_queued', letter })
      else write(target, sent)
      return { ok: true, held }
    },
    release(target) {
      const { teamInbox } = target.snapshot
      if (teamInbox.length === 0 || target.record.state !== 'waiting_input') return
      write(target, teamInbox)
      target.recordEvent({ kind: 'team_delivered' })
    },
  }
  const write = (target: SessionRuntime, sent: TeamLetter[]) =>
    turns.write(target, '', { kind: 'team_message', letters: sent })

  /** What the file holds, as a crash would leave it. */
  const file = new Map<string, string>()
  const store = {
    load: async () => {},
    all: () => [...file.values()].flatMap(row => readRun(JSON.parse(row)) ?? []),
    async put(row: MemberRunRecord) {
      if (team.disk) await team.disk
      file.set(row.memberId, JSON.stringify(row))
    },
    remove: async (id: string) => void file.delete(id),
  }

  const open = () =>
    new MemberRunBook({
      ...{ gh, prsOf, mates, ledger, letters: post },
      store,
      sessionOf: id => world.registry.get(id),
      refresh: session => world.registry.refresh(session),
      save: record => world.registry.save(record),
      resumes: { of: () => team.resumeAt },
      hasLeftIt: () => team.hasLeftIt,
      runs: new Map(),
      async route() {
        await team.routed
        if (!team.skills) throw new Error('no plan')
        return { ...PLAIN_PLAN, skills: { ...PLAIN_PLAN.skills, ...team.skills } }
      },
      setUp: async () => {},
      makeSpec: () => new Promise(answer => team.pages.push(answer)),
      originKeyOf: async () => team.origin,
      branchOf: async () => team.branch,
      workBeside: async () => hub.beside,
      hasPrWorkflow: async () => hub.hasWorkflow,
      review: (_, __, signal) =>
        team.review
          ? Promise.resolve({ ...team.review, head: `c${hub.head}` } as AiResult)
          : new Promise(answer => reviews.push({ answer, signal })),
      limitsOf: () => [],
      settleReviews: async () => new Map(),
      shotsOf: async () => 'No screenshots',
      prWatches: {
        watch: (...args) => void watched.push(args.slice(1)),
        ended: (_, pr, __, outcome) => ({
          lines: [`What follows for #${pr}`],
          done: () => void watched.push([pr, outcome]),
        }),
      },
    })
  let book = open()

  const turns = new TurnBook(world.registry, world.transitions, {
    ...{ starters: () => [], holders: () => [] },
    listeners: () => [
      {
        onTurnEnded(session, turn) {
          if (turn.normal) post.release(session)
          if (turn.normal && session === member) taken.push(book.turns.turnEnded(member, reported))
        },
      },
    ],
  })
  /** What the run answered at each end of a turn. */
  const taken: boolean[] = []
  let reported = false
  const note = (event: SessionEvent) => {
    void member.recordEvent(event)
    book.turns.noteEvent(member, event)
  }

  const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * MINUTE)
  return {
    ...{
      world,
      hub,
      gh,
      manager,
      member,
      letters,
      watched,
      reviews,
      team,
      taken,
      file,
      turns,
      note,
      pass,
    },
    get book() {
      return book
    },
    get run() {
      return book.phaseOf('m1')
    },
    async spawn(text = 'Build it', { grill = false, pr = null as number | null } = {}) {
      const named = pr === null ? null : { number: pr, head: 'work', verified: true }
      book.start(manager, member, { text, grill, named })
      await pass(0)
    },
    tell: (text: string, { answer = false, grill = false } = {}) =>
      book.assign(manager, member, { text, grill, named: null }, answer),
    /** The member has done what it was told. */
    async turn(last = 'Done', how: Parameters<typeof result>[0] = {}, report = false) {
      reported = report
      turns.started(member)
      if (last) note(said(last))
      const event = result(how)
      note(event)
      turns.ended(member, event)
      await pass(0)
    },
    /** Its process ends, or runs again. */
    die() {
      world.transitions.apply(member, 'exit')
      book.turns.noteLost(member)
    },
    wake() {
      world.transitions.apply(member, 'started')
      post.release(member)
    },
    /** The application ends without a word, and is started again. */
    async restart() {
      book.dispose()
      world.transitions.apply(member, 'exit')
      Object.assign(member.card, { routing: false, carrying: false, reviewing: false, ci: null })
      await pass(0)
      book = open()
      await book.restore()
      await pass(0)
    },
    /** The letters that one of them got, by role. */
    to: (id: string, role?: string) =>
      letters.filter(letter => letter.to === id && (!role || letter.role === role)),
    async close() {
      book.dispose()
      await pass(1)
      const timers = vi.getTimerCount()
      vi.useRealTimers()
      await Promise.all([manager.recorded(), member.recorded()])
      world.dispose()
      return timers
    },
  }
}
