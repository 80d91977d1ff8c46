import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { CONCIERGE_AGREED } from '../../shared/concierge/agreement'
import { type ConciergePlan, DEFAULT_WORKFLOW } from '../../shared/concierge/workflow'
import { CI_INTERVAL_MS } from '../../shared/github/ci'
import { setLocale, t } from '../../shared/i18n'
import { refuse } from '../../shared/result'
import { init, result, said } from '../../shared/session/test-events'
import type { SpecAnswer } from '../digest/catchup-book'
import { type Engine, engine } from '../session/test-kit'
import { TurnBook } from '../session/turn-book'
import type { Approval } from './approvals'
import { ConciergeBook } from './concierge-book'

let world: Engine
beforeEach(() => {
  setLocale('en')
  world = engine()
})
afterEach(async () => {
  await Promise.all(world.registry.all().map(session => session.recorded()))
  world.dispose()
})

const settle = () => new Promise(done => setImmediate(done))
const SKILLS = { ...DEFAULT_WORKFLOW, implement: '/tdd' }
const PLAN: ConciergePlan = { kind: 'bug', label: 'Bug fix', skills: SKILLS }

const callBack = (why: string) => t.concierge.tryAgain(t.concierge.promoteFailed(why))

const untilAborted = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason))
  })

/** A session with the switch on. Skills, pages and approvals come when the test says so. */
function talking() {
  const { session } = world.start({ worktreePath: '/tree', concierge: true })
  const sent: string[] = []
  const pages: ((page: SpecAnswer) => void)[] = []
  const notices: string[] = []
  const its = {
    route: async (_: AbortSignal): Promise<ConciergePlan> => PLAN,
    inTeam: false,
    approval: { ok: true } as Approval,
    lack: null as string | null,
  }
  const promote = vi.fn(async (..._: unknown[]) => its.approval)
  const book = new ConciergeBook({
    sessionOf: id => world.registry.get(id),
    sessions: () => world.registry.all(),
    refresh: each => world.registry.refresh(each),
    save: record => world.registry.save(record),
    inTeam: () => its.inTeam,
    send(_, text) {
      sent.push(text)
      turns.write(session, text, { kind: 'user_echo', text })
    },
    ready: async () => {},
    ask: (_, text) => turns.write(session, text, { kind: 'concierge_asked', text }),
    route: (_, __, signal) => its.route(signal),
    async makeSpec() {
      session.recordEvent({ kind: 'spec_started' })
      return new Promise(answer => pages.push(answer))
    },
    githubLack: async () => its.lack,
    promote,
    notify: ({ body }) => notices.push(body),
  })
  const turns = new TurnBook(world.registry, world.transitions, {
    starters: () => [],
    holders: () => [],
    listeners: () => [book],
  })
  const reply = async (text: string, how: Parameters<typeof result>[0] = {}) => {
    if (session.record.state !== 'running') turns.started(session)
    session.recordEvent(said(text))
    book.noteEvent(session, said(text))
    session.recordEvent(result(how))
    turns.ended(session, result(how))
    await settle()
  }
  const pageIsThere = async (file: string) => {
    session.recordEvent({ kind: 'spec_made', file })
    pages.shift()?.({ ok: true, file })
    await settle()
  }
  const lines = () =>
    session.snapshot.tail.flatMap(event =>
      event.kind === 'notice' || event.kind === 'user_echo' ? event.text : [],
    )
  return { book, session, turns, its, sent, pages, notices, promote, reply, pageIsThere, lines }
}

test('words become a dialogue, and what is agreed there is approved', async () => {
  const { book, session, its, sent, pages, promote, reply, pageIsThere, lines } = talking()
  let answer = (_: ConciergePlan) => {}
  its.route = () => new Promise(done => (answer = done))
  await book.send('s1', ' Dates are wrong ')
  expect([session.card.routing, lines()]).toEqual([true, ['Dates are wrong']])
  await settle()
  const second = book.send('s1', 'All of them')
  answer(PLAN)
  await second
  expect(session.card.routing).toBe(false)
  expect(lines()).toEqual([
    'Dates are wrong',
    'Autopilot: proceeding as Bug fix (Implement /tdd)',
    'All of them',
  ])
  expect(sent).toEqual(['All of them'])

  await reply('Which ones?')
  await book.send('s1', 'The old ones')
  await reply(`Agreed.\n${CONCIERGE_AGREED}`, { isError: true })
  await reply('Something else')
  expect(pages).toHaveLength(0)
  await reply(`Agreed.\n${CONCIERGE_AGREED}`)
  expect(session.card.doneNote).toBe('Agreed.')
  expect(pages).toHaveLength(1)
  await pageIsThere('a.html')
  expect(promote.mock.calls).toEqual([['s1', { skills: SKILLS, specFile: 'a.html' }]])
})

test('nobody goes on choosing skills for a session that goes, and its words don’t pass for sent', async () => {
  const { book, session, its, lines } = talking()
  its.route = untilAborted
  await book.send('s1', 'Do it')
  session.disposed = true
  book.forget('s1')
  await settle()
  session.disposed = false
  expect(lines()).toEqual(['Do it', t.session.notSentNotRunning('Do it')])
})

test('without a plan the words go on in the plain way, and the reason is told', async () => {
  const { book, its, session, lines } = talking()
  its.route = () => Promise.reject(new Error('no answer'))
  await book.send('s1', 'Do it')
  await settle()
  expect(lines()).toEqual(['Do it', t.concierge.routeFailed('no answer')])
  expect(session.snapshot.specPhase).toBe('asked')
})

test.each([
  ['the switch is off', { concierge: false }, false, 'Do it'],
  ['a run was there', { conciergeRun: { phase: null } as never }, false, 'Do it'],
  ['it is in a team', {}, true, 'Do it'],
  ['it is a command of claude', {}, false, '/compact'],
])('words go out as they are where %s', async (_, change, inTeam, text) => {
  const { book, session, its, sent } = talking()
  Object.assign(session.record, change)
  session.skillNames = new Set(['tdd'])
  its.inTeam = inTeam
  await book.send('s1', text)
  expect(sent).toEqual([text])
})

test('an agreement whose turn never came to its end counts in no other', async () => {
  const { book, session, pages, reply } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  book.noteEvent(session, said(CONCIERGE_AGREED))
  book.noteEvent(session, init())
  await reply('Which ones?')
  expect(pages).toHaveLength(0)
})

test('a word after the agreement needs another page', async () => {
  const { book, pages, promote, reply, pageIsThere } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  await book.send('s1', 'Times too')
  await reply(CONCIERGE_AGREED)
  expect(pages).toHaveLength(1)
  await pageIsThere('old.html')
  expect(promote).not.toHaveBeenCalled()
  expect(pages).toHaveLength(1)
  await pageIsThere('new.html')
  expect(promote).toHaveBeenCalledExactlyOnceWith('s1', { skills: SKILLS, specFile: 'new.html' })
})

test('a page that comes before the answer to such a word ends no dialogue', async () => {
  const { book, pages, promote, reply, pageIsThere } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  await book.send('s1', 'Times too')
  await pageIsThere('old.html')
  await reply(CONCIERGE_AGREED)
  expect(pages).toHaveLength(1)
  await pageIsThere('new.html')
  expect(promote).toHaveBeenCalledExactlyOnceWith('s1', { skills: SKILLS, specFile: 'new.html' })
})

test('what was agreed anew isn’t approved over a word that came before its page was begun', async () => {
  const { book, pages, promote, reply, pageIsThere, lines } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  await book.send('s1', 'Times too')
  await reply(CONCIERGE_AGREED)
  await book.send('s1', 'Wait, leave the times')
  await pageIsThere('old.html')
  await pageIsThere('new.html')
  await reply('Are you sure?')
  expect(promote).not.toHaveBeenCalled()
  expect(pages).toHaveLength(0)
  expect(lines().at(-1)).toBe(t.autopilot.notice.stopped(t.concierge.wentOn))
})

const APPROVAL_WAITS: Approval = { ok: false, reason: 'no network', away: 60_000 }

test.each([
  ['its page is written', 'early'],
  ['its page is written, and has come before the answer', 'late'],
  ['its page waits for GitHub', 'away'],
] as const)('words after an agreement count by the answer to them, while %s', async (_, when) => {
  const went = t.autopilot.notice.stopped(t.concierge.wentOn)
  for (const [words, answer, goesOn] of [
    ['Thanks!', `You are welcome ${CONCIERGE_AGREED}`, true],
    ['Wait, I have to ask Bob first', 'Then I wait', false],
  ] as const) {
    const { book, its, notices, pages, promote, reply, pageIsThere, lines } = talking()
    await book.send('s1', 'Dates are wrong')
    await settle()
    await reply(CONCIERGE_AGREED)
    if (when === 'away') {
      its.approval = APPROVAL_WAITS
      await pageIsThere('old.html')
      its.approval = { ok: true }
      promote.mockClear()
    }
    await book.send('s1', words)
    if (when === 'late') await pageIsThere('old.html')
    await reply(answer)
    if (when === 'early') await pageIsThere('old.html')
    expect(promote).not.toHaveBeenCalled()
    expect(notices.filter(each => each === went)).toHaveLength(goesOn ? 0 : 1)
    expect(lines().includes(went)).toBe(!goesOn)
    expect(pages).toHaveLength(goesOn ? 1 : 0)
    if (goesOn) await pageIsThere('new.html')
    expect(promote).toHaveBeenCalledTimes(goesOn ? 1 : 0)
    book.forget('s1')
    await Promise.all(world.registry.all().map(session => session.recorded()))
    world.dispose()
    world = engine()
  }
})

test('a new dialogue isn’t told of a page that came too late for the last one', async () => {
  const { book, session, reply, pageIsThere, lines } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  await book.send('s1', 'Times too')
  await pageIsThere('old.html')
  // The process ends in the middle of that turn, and the session goes on later.
  world.transitions.apply(session, 'exit')
  world.transitions.apply(session, 'started')
  await book.send('s1', 'Dates and times')
  await settle()
  await reply('Which ones?')
  expect(lines()).not.toContain(t.autopilot.notice.stopped(t.concierge.wentOn))
})

test('a word from a phone while the spec is being approved needs another page', async () => {
  const { book, session, turns, promote, reply, pageIsThere, lines } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  const later = { ok: false, reason: t.autopilot.promote.running, later: true } as const
  const write = (text: string) => turns.write(session, text, { kind: 'user_echo', text })
  promote.mockImplementationOnce(async () => {
    write('Times too')
    return later
  })
  await pageIsThere('a.html')
  await reply(CONCIERGE_AGREED)
  promote.mockImplementationOnce(async () => {
    write('Thanks!')
    return later
  })
  await pageIsThere('b.html')
  expect(promote.mock.lastCall).toEqual(['s1', { skills: SKILLS, specFile: 'b.html' }])
  await reply('You are welcome')
  expect(lines().at(-1)).toBe(t.autopilot.notice.stopped(t.concierge.wentOn))
})

test('words go out as they are when the switch is put off while skills are chosen', async () => {
  const { book, session, its, reply, lines } = talking()
  its.route = untilAborted
  await book.send('s1', 'Dates are wrong')
  await book.set('s1', false)
  await settle()
  const asked = { kind: 'concierge_asked', text: 'Dates are wrong', awaited: true }
  expect(session.snapshot.tail).toContainEqual(asked)
  expect([session.card.routing, lines()]).toEqual([false, ['Dates are wrong']])
  await reply('Done')
  await book.set('s1', true)
  expect(book.carries(session, 'Times too')).toBe(true)
})

test('switched on without GitHub in reach, it says what is missing and stays off', async () => {
  const { book, session, its, lines } = talking()
  its.lack = 'gh is not installed'
  await book.set('s1', true)
  expect([session.record.concierge, lines()]).toEqual([false, [t.concierge.noGithub(its.lack)]])
  // The switch is what they look at, and the card goes on telling of the work.
  expect(session.news).toBe('')
  its.lack = null
  await book.set('s1', true)
  expect(session.record.concierge).toBe(true)

  // On since an earlier run of the application.
  const next = talking()
  next.its.lack = 'gh works in tea/shop'
  next.its.route = async () => expect.unreachable('it is paid')
  await next.book.send('s1', 'Dates are wrong')
  await settle()
  expect(next.session.record.concierge).toBe(false)
  expect(next.session.snapshot.tail).toContainEqual(
    expect.objectContaining({ kind: 'concierge_asked', text: 'Dates are wrong' }),
  )
})

test.each(['agreement', 'page'])('who has put the switch off hears so at the %s', async when => {
  const { book, promote, reply, pageIsThere, lines } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  if (when === 'page') await reply(CONCIERGE_AGREED)
  await book.set('s1', false)
  if (when === 'page') await pageIsThere('a.html')
  else await reply(CONCIERGE_AGREED)
  // Once: `claude` may call it agreed in each of its replies.
  await reply(`Anything else? ${CONCIERGE_AGREED}`)
  expect(promote).not.toHaveBeenCalled()
  expect(lines().slice(2)).toEqual([t.concierge.promoteFailed(t.concierge.isOff)])
})

test('what is agreed again with no word in between needs no second page', async () => {
  const { book, pages, promote, reply, pageIsThere } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  await reply(`The tests are through. ${CONCIERGE_AGREED}`)
  await pageIsThere('a.html')
  expect(promote).toHaveBeenCalledTimes(1)
  expect(pages).toHaveLength(0)
})

test('a page that is there while a turn runs is approved at its end', async () => {
  const { book, turns, session, promote, reply, pageIsThere } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  turns.started(session)
  await pageIsThere('a.html')
  expect(promote).not.toHaveBeenCalled()
  await reply('The build is through')
  expect(promote).toHaveBeenCalledTimes(1)
})

test('a refused approval is told, and pages of others are left to them', async () => {
  const { book, session, its, notices, promote, reply, pageIsThere, lines } = talking()
  await pageIsThere('theirs.html')
  expect(promote).not.toHaveBeenCalled()
  its.approval = { ok: false, reason: 'no base' }
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  session.card.unseenTurns = 0
  await pageIsThere('a.html')
  expect(lines().at(-1)).toBe(callBack('no base'))
  expect(notices).toEqual([callBack('no base')])
  expect(session.card.unseenTurns).toBe(1)
  book.restore()
  expect(lines().at(-1)).toBe(callBack('no base'))
})

test('an approval waits for GitHub, and for nobody who has spoken on', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { book, session, its, notices, promote, reply, pageIsThere, lines } = talking()
  const pass = async () => {
    await vi.advanceTimersByTimeAsync(CI_INTERVAL_MS)
    await settle()
  }
  its.approval = { ...refuse('error connecting'), away: CI_INTERVAL_MS }
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  await pageIsThere('a.html')
  // Also tried at the end of each turn; that begins no second row of tries.
  await reply('', { numTurns: 0 })
  await pass()
  await pass()
  expect(promote).toHaveBeenCalledTimes(4)
  expect([lines().at(-1), notices]).toEqual([t.concierge.githubAway, []])
  its.approval = { ok: true }
  session.recordEvent({ kind: 'user_echo', text: 'Wait' })
  await pass()
  await pass()
  expect(promote).toHaveBeenCalledTimes(4)
})

test('a process that ends while its spec is approved leaves nobody waiting', async () => {
  const { book, session, notices, promote, reply, pageIsThere } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  promote.mockImplementationOnce(async () => {
    session.driver?.stop()
    world.transitions.apply(session, 'exit')
    return { ok: false, reason: t.autopilot.promote.running, later: true }
  })
  await pageIsThere('a.html')
  expect(notices).toEqual([callBack(t.session.notRunning)])
})

test('a page that isn’t coming calls who waits for what follows', async () => {
  const { book, session, pages, notices, reply, lines } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply(CONCIERGE_AGREED)
  pages.shift()?.(refuse('no answer'))
  await settle()
  expect(notices).toEqual([callBack('no answer')])
  await reply(CONCIERGE_AGREED)
  session.recordEvent({ kind: 'user_echo', text: 'Times too' })
  pages.shift()?.(refuse('no answer'))
  await settle()
  expect(notices.slice(1)).toEqual([t.autopilot.notice.stopped(t.concierge.wentOn)])
  expect(lines().at(-1)).toBe(notices.at(-1))
})

test('what another session goes on with is approved in none of the two', async () => {
  const { book, notices, promote, reply, pageIsThere, lines } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  book.noteHandoff('s1')
  await reply(CONCIERGE_AGREED)
  book.noteHandoff('s1')
  await pageIsThere('a.html')
  expect(promote).not.toHaveBeenCalled()
  expect(lines().slice(2)).toEqual([t.concierge.promoteFailed(t.autopilot.handedOff)])
  expect(notices).toEqual([])

  await book.send('s1', 'Times are wrong too')
  await settle()
  await reply(CONCIERGE_AGREED)
  await pageIsThere('b.html')
  expect(promote).toHaveBeenCalledTimes(1)
})

test('an agreement that the application did not live to approve is told at the next start, once', async () => {
  const { book, notices, reply, lines } = talking()
  await book.send('s1', 'Dates are wrong')
  await settle()
  await reply('Which ones?')
  const before = lines()
  book.restore()
  expect(lines()).toEqual(before)
  await reply(CONCIERGE_AGREED)
  book.restore()
  book.restore()
  expect(lines()).toEqual([...before, callBack(t.autopilot.restarted)])
  expect(notices).toEqual([])
})

test('the switch stays off in a team, and can be put off there', async () => {
  const { book, session, its } = talking()
  its.inTeam = true
  await book.set('s1', false)
  await book.set('s1', true)
  expect(session.card.concierge).toBe(false)
  its.inTeam = false
  await book.set('s1', true)
  expect(world.saved.at(-1)?.concierge).toBe(true)
})

test('words that the application did not live to send wait from the next start on, once', async () => {
  const { book, session } = talking()
  session.recordEvent({ kind: 'user_echo', text: 'Sort the teas' })
  session.recordEvent({ kind: 'notice', text: 'Bug fix' })
  book.restore()
  book.restore()
  expect(session.snapshot.tail.filter(({ kind }) => kind === 'notice')).toEqual([
    { kind: 'notice', text: 'Bug fix' },
    { kind: 'notice', text: t.session.notRead, unsent: 'Sort the teas' },
  ])
  expect(session.record.pending.map(({ text }) => text)).toEqual(['Sort the teas'])

  session.recordEvent({ kind: 'user_echo', text: 'By name' })
  session.recordEvent({ kind: 'concierge_asked', text: 'By name' })
  book.restore()
  expect(session.snapshot.tail.at(-1)?.kind).toBe('concierge_asked')
})
