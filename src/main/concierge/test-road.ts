import { vi } from 'vitest'
import type { ConciergeRun } from '../../shared/concierge/run'
import { DEFAULT_WORKFLOW } from '../../shared/concierge/workflow'
import type { CiCheck, ReviewThread } from '../../shared/github/pull-requests'
import { t } from '../../shared/i18n'
import type { MergeBy } from '../../shared/repos'
import { normalizeRecord } from '../../shared/session/record'
import { echo, result, said } from '../../shared/session/samples'
import type { DesktopNotice } from '../../shared/shell/notification'
import type { PrRef } from '../github/gh-client'
import type { SessionRuntime } from '../session/runtime'
import { engine, FakeDriver } from '../session/test-kit'
import { TurnBook } from '../session/turn-book'
import { ConciergeRunBook } from './run-book'

const MINUTE = 60_000

/** GitHub, as far as a run knows it: one repository, and the pull requests of one session. */
export function fakeGithub() {
  const hub = {
    issues: 0,
    /** The newest, until its text is replaced. */
    issue: null as { number: number; title: string; body: string } | null,
    renamed: [] as string[],
    pr: null as number | null,
    state: 'OPEN',
    draft: false,
    base: 'main',
    branch: 'vantrel/one',
    fork: false,
    /** When the pull request's first commit was made. */
    since: '2026-12-02T00:00:00Z',
    mergeable: 'MERGEABLE',
    /** The number of the newest commit. */
    head: 1,
    check: 'success' as CiCheck['state'] | null,
    threads: [] as ReviewThread[],
    strangers: 0,
    /** A reviewer asks for changes, without a thread. */
    refused: false,
    bots: [] as string[],
    reviewed: [] as string[],
    down: false,
    /** "lost": it merges, and the answer never comes. */
    mergeAnswer: null as 'lost' | 'refused' | null,
    /** Commits that one branch has before another. */
    newer: 0,
    strict: false,
    merged: [] as string[],
    deleted: [] as string[],
    /** How long each way takes. */
    ms: () => 0,
  }
  const headOid = () => `c${hub.head}`
  const travel = () => new Promise(done => (hub.ms() ? setTimeout(done, hub.ms()) : done(null)))
  const answer = async <T>(value: () => T): Promise<T> => {
    await travel()
    if (hub.down) throw new Error('no network')
    const answered = value()
    await travel()
    return answered
  }
  const gh = {
    openIssueWith: (_: string, mark: string) =>
      answer(() => (hub.issue?.body.includes(mark) ? hub.issue : null)),
    createIssue: (_: string, title: string, body: string) =>
      answer(() => {
        hub.issue = { number: 40 + ++hub.issues, title, body }
        return { number: hub.issue.number, url: '' }
      }),
    renameIssue: (_: string, issue: number, title: string) =>
      answer(() => void hub.renamed.push(`#${issue} ${title}`)),
    defaultBranch: () => answer(() => 'main'),
    prStatus: () =>
      answer(() => ({
        ...{ state: hub.state, mergeable: hub.mergeable, headOid: headOid() },
        checks: hub.check ? [{ name: 'test', state: hub.check }] : [],
      })),
    prReviews: () =>
      answer(() => ({
        headOid: headOid(),
        botReviews: hub.reviewed.map(login => ({ login, commitOid: headOid() })),
        openThreads: hub.threads,
        strangersThreads: hub.strangers,
        changesRequested: hub.refused,
      })),
    prCommits: () =>
      answer(() => ({
        ...{ headRefName: hub.branch, isCrossRepository: hub.fork },
        madeAt: [hub.since, '2026-12-02T09:00:00Z'],
      })),
    reviewBots: () => answer(() => hub.bots),
    prRef: (_: string, number: number) =>
      answer((): PrRef | null => ({
        ...{ number, state: hub.state, headRefName: hub.branch, baseRefName: hub.base },
        ...{ repo: 'acme/api', fork: false },
      })),
    mergePr: (_: string, __: number, sha: string) =>
      answer(() => {
        if (sha !== headOid()) throw new Error('gh: Head branch was modified. (HTTP 409)')
        if (hub.mergeAnswer === 'refused') throw new Error('gh: not allowed (HTTP 405)')
        hub.merged.push(sha)
        hub.state = 'MERGED'
        if (hub.mergeAnswer !== 'lost') return
        hub.down = true
        throw new Error('gh: no answer within 60 seconds')
      }),
    behindBase: () => answer(() => hub.newer),
    requiresLatestBase: () => answer(() => hub.strict),
    deleteRemoteBranch: (_: string, branch: string) => answer(() => void hub.deleted.push(branch)),
  }
  const prsOf = () =>
    answer(() =>
      hub.pr === null || hub.state !== 'OPEN'
        ? []
        : [
            {
              ...{
                number: hub.pr,
                isDraft: hub.draft,
                baseRefName: hub.base,
                state: hub.state,
                url: '',
              },
              ...{ headOid: headOid(), isCrossRepository: hub.fork },
            },
          ],
    )
  return { hub, gh, prsOf }
}

export const thread = (id = 'T1'): ReviewThread => ({
  ...{ id, path: 'a.ts', line: 1, author: 'ann', body: 'Why?', ai: false },
})

/** A session whose run is driven over a pretended GitHub. The clock is the test's. */
export function testRoad() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const world = engine()
  const { hub, gh, prsOf } = fakeGithub()
  const notices: DesktopNotice[] = []
  const repo = { mergeBy: 'host' as MergeBy, hasWork: true, spec: 'Dates in the export' }
  const sent: string[] = []
  /** What no run may do. */
  const faults: string[] = []
  let session = world.start({ worktreePath: '/tree', name: 'one', concierge: true }).session
  let book = open()

  function open(): ConciergeRunBook {
    return new ConciergeRunBook({
      ...{ gh, prsOf },
      sessionOf: id => world.registry.get(id),
      sessions: () => world.registry.all(),
      refresh: each => world.registry.refresh(each),
      save: record => world.registry.save(record),
      // The session made the first commit.
      isFrom: async (_, { isCrossRepository, headOid }) => !isCrossRepository || headOid === 'c1',
      hasWork: async () => repo.hasWork,
      mergeBy: () => repo.mergeBy,
      send(_, text) {
        if (!session.driver?.listening) return false
        if (session.record.state === 'running') faults.push(`sent into a turn: ${text}`)
        sent.push(text)
        turns.write(session, text, echo(text))
        return true
      },
      specTitle: async () => repo.spec,
      notify: notice => notices.push(notice),
    })
  }
  const listener = {
    onTurnEnded: (...end: Parameters<ConciergeRunBook['onTurnEnded']>) => book.onTurnEnded(...end),
  }
  const turns = new TurnBook(world.registry, world.transitions, {
    ...{ starters: () => [], holders: () => [], listeners: () => [listener] },
  })

  const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * MINUTE)
  return {
    ...{ world, hub, gh, notices, repo, sent, faults, pass },
    get book() {
      return book
    },
    get session(): SessionRuntime {
      return session
    },
    get run(): ConciergeRun | null {
      return session.record.conciergeRun
    },
    approve: () => book.promote('s1', { skills: { ...DEFAULT_WORKFLOW }, specFile: 'spec.html' }),
    /** `claude` has done what it was told. */
    async turn(how: Parameters<typeof result>[0] = {}, last = 'Done') {
      turns.started(session)
      void session.recordEvent(said(last))
      const event = result(how)
      void session.recordEvent(event)
      turns.ended(session, event)
      await pass(0)
    },
    /** The person writes, from wherever. */
    say(text: string) {
      turns.write(session, text, echo(text))
      book.noteHumanSend('s1')
    },
    /** The application ends without a word, and is started again. */
    async restart() {
      book.dispose()
      const { snapshot } = session
      // Its writing would run into the end of the test.
      await session.recorded()
      // What a crash leaves is what was saved last.
      const kept = normalizeRecord(JSON.parse(JSON.stringify(world.saved.at(-1))))
      session = world.registry.register({ ...kept, state: 'dormant' })
      session.snapshot = snapshot
      session.syncCard()
      book = open()
      await book.restore()
      await pass(0)
    },
    /** Its process ends without being asked to. */
    die() {
      const { driver } = session
      if (driver instanceof FakeDriver) driver.running = false
      world.transitions.apply(session, 'exit')
      book.noteLost('s1', t.session.exited)
    },
    /** The session's process runs again. */
    resume() {
      session.driver = new FakeDriver()
      world.transitions.apply(session, 'started')
    },
    /** The texts of the run's own lines in the conversation. */
    told: () => session.snapshot.tail.flatMap(event => (event.kind === 'notice' ? event.text : [])),
    /** Answers how many timers are left. */
    async close() {
      book.dispose()
      // What was asked of GitHub is answered yet, to nobody.
      await pass(1)
      const timers = vi.getTimerCount()
      vi.useRealTimers()
      await session.recorded()
      world.dispose()
      return timers
    },
  }
}
