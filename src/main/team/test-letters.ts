import { onTestFinished, vi } from 'vitest'
import type { ActionResult } from '../../shared/result'
import type { TeamLetter } from '../../shared/session/events'
import { result, said } from '../../shared/session/test-events'
import type { DesktopNotice } from '../../shared/shell/notification'
import type { TeamLedgerEntry } from '../../shared/team/ledger-entry'
import type { Orchestrator } from '../orchestrator/orchestrator'
import { Sending } from '../orchestrator/sending'
import type { SessionRuntime } from '../session/runtime'
import { engine } from '../session/test-kit'
import { TurnBook } from '../session/turn-book'
import { LetterBook } from './letters'
import { teamMates } from './mates'
import { MemberSteps } from './member-steps'
import { MemberWork } from './member-work'
import { PersonTalk } from './person-talk'
import type { MemberRun } from './run/member-run'
import { type TeamBooks, Teams } from './teams'
import { TurnHolds } from './turn-holds'

type SessionState = SessionRuntime['record']['state']

/** A team on real session engines: the manager "lead", who has had its first instruction, and members whose processes do as told. */
export function testTeam() {
  const world = engine({
    groupManagerOf: id => (id === 'g' ? leader : null),
    teamQuestionOf: session => talk.questionOf(session),
  })
  onTestFinished(world.dispose)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { registry, transitions } = world
  let leader: string | null = 'lead'
  const mates = teamMates({
    registry,
    groups: {
      managerOf: (id: string | null) => (id === 'g' ? leader : null),
      membersOf: (id: string) => registry.all().filter(({ record }) => record.groupId === id),
    } as never,
  })
  const turns = new TurnBook(registry, transitions, {
    starters: () => [team],
    holders: () => [team],
    listeners: () => [team],
  })
  const isRunning = ({ driver }: SessionRuntime) => driver?.listening === true
  const sending = new Sending({
    registry,
    turns,
    processes: { isRunning },
    pending: { goFirst: () => false },
  } as unknown as Orchestrator)
  const resume = vi.fn(async (_: string): Promise<ActionResult> => ({ ok: true }))
  const removed: string[] = []
  const uncommitted = { files: 0 as number | null }
  const toldReplies: string[] = []
  const resumes = new Map<string, number>()
  /** When those are tried again that met a limit. */
  const reviews = new Map<string, number>()
  const carried = new Map<string, MemberRun>()
  const prs: Partial<TeamLedgerEntry>[] = []
  const notify = (notice: DesktopNotice) => void world.notices.push(notice)
  const talk = new PersonTalk({
    mates,
    notify,
    ledger: { entries: () => prs as TeamLedgerEntry[] },
    tellReply: ({ record }) => void toldReplies.push(record.id),
  })
  /** Members that wait for their manager's answer. */
  const asking = new Set<string>()
  const letters = new LetterBook({
    mates,
    talk,
    isRunning,
    resume,
    sessions: () => registry.all(),
    isBooked: id => resumes.has(id),
    asks: id => asking.has(id),
    refresh: session => registry.refresh(session),
    sendLetters: (...args) => sending.sendLetters(...args),
    prefaces: {
      contractFor: member => `Contract of ${member.record.id}`,
      forLetters: () => null,
    },
  })
  const limits = {
    of: (id: string) => resumes.get(id) ?? null,
    turnEnded() {},
    look() {},
  }
  const holds = new TurnHolds({
    mates,
    talk,
    letters,
    resumes: limits,
    publish: () => registry.publish(),
    asks: id => asking.has(id),
    goesOnAfter: () => false,
    reviewAt: id => reviews.get(id) ?? null,
    answersPerson: member => work.answersPerson(member),
    asksThrough: member => work.asksThrough(member),
    notify,
  })
  const waiting = { lookAgain() {} }
  const runs = { active: () => false, phaseOf: () => null, turns: { takeEnd() {} } }
  const work = new MemberWork({
    mates,
    letters,
    resumes: limits,
    runs: carried,
    save: record => registry.save(record),
  })
  const steps = new MemberSteps({
    mates,
    work,
    letters,
    runs,
    news: { noteNormalTurn() {}, tellEnd() {} },
    sessions: () => registry.all(),
    isHandedIn: async () => false,
    remove: id => removed.push(id),
    uncommittedFiles: async () => uncommitted.files,
  })
  steps.open()
  const books = { mates, talk, letters, holds, work, steps, waiting, runs, resumes: limits }
  const team = new Teams(books as unknown as TeamBooks, {
    originKeyOf: async () => null,
    sessions: () => registry,
    groups: () => ({}) as never,
  })
  onTestFinished(() => holds.dispose())

  /** Without a state that has none, its process runs. */
  const join = (id: string, state: SessionState = 'waiting_input') => {
    const { session, driver } = world.start({ id, title: id, groupId: 'g', state })
    if (state === 'dormant') session.driver = null
    if (id === 'lead') session.recordEvent({ kind: 'user_echo', text: 'Begin' })
    return { session, driver }
  }
  const turn = {
    start: (session: SessionRuntime) => turns.started(session),
    end(
      session: SessionRuntime,
      { error = false, empty = false, byManager = false, words = 'Done.' } = {},
    ) {
      if (!empty) session.recordEvent(said(words))
      const end = result({
        isError: error,
        ...(empty && { numTurns: 0 }),
        ...(byManager && { byManager }),
      })
      session.recordEvent(end)
      turns.ended(session, end)
      // As after each publication.
      letters.look()
    },
  }
  /** A whole turn that the person asked for. */
  const instruct = (session: SessionRuntime, text = 'Go') => {
    if (mates.isManager(session)) talk.beforeWords(session)
    turns.write(session, text, { kind: 'user_echo', text })
    talk.noteWords(session)
    turn.start(session)
  }
  return {
    ...world,
    mates,
    team,
    talk,
    letters,
    holds,
    work,
    resume,
    removed,
    uncommitted,
    toldReplies,
    asking,
    resumes,
    reviews,
    carried,
    prs,
    join,
    turn,
    turns,
    instruct,
    lead: (id: string | null) => {
      leader = id
    },
  }
}

export function letter(text: string, role: TeamLetter['role'] = 'report', from = 'm1'): TeamLetter {
  return { from, fromTitle: from, role, text }
}
