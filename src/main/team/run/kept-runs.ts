import { change } from '../../../shared/change'
import type { SessionRuntime } from '../../session/runtime'
import type { MemberRunStore } from '../../stores/member-run-store'
import { isCutOff, type TeamLedgerBook } from '../ledger-book'
import type { TeamMates } from '../mates'
import type { MemberWork } from '../member-work'
import type { MemberCarrying } from './member-carrying'
import { isReported, isSettlingSpec, type MemberRun, runOf } from './member-run'

export interface KeptRunsDeps {
  /** By the member's id. The ledger reads them too. */
  runs: Map<string, MemberRun>
  store: Pick<MemberRunStore, 'all' | 'put' | 'remove'>
  ledger: Pick<TeamLedgerBook, 'current' | 'patch'>
  mates: TeamMates
  work: Pick<MemberWork, 'next'>
  refresh(session: SessionRuntime): void
}

/** The runs that there are, as the file has them and as their members' cards show them. */
export class KeptRuns {
  private writing: Promise<void> = Promise.resolve()

  constructor(
    private readonly deps: KeptRunsDeps,
    private readonly carrying: () => MemberCarrying,
  ) {}

  isCurrent(run: MemberRun): boolean {
    return this.deps.runs.get(run.record.memberId) === run
  }

  /** Saves and shows what has changed. */
  async keep(run: MemberRun): Promise<void> {
    if (!this.isCurrent(run)) return
    this.show(run)
    this.writing = this.deps.store.put(run.record)
    await this.writing
  }

  /** Settles when the disk holds all that was changed so far, or has failed to take it. */
  saved(): Promise<void> {
    return this.writing
  }

  show(run: MemberRun): void {
    const { card } = run.member
    card.routing = run.routing
    card.carrying = this.isCarrying(run)
    card.reviewing = run.review !== null
    this.deps.refresh(run.member)
  }

  /** After each publication of the cards: whose move it is may have changed with any of them. */
  look(): void {
    for (const run of this.deps.runs.values()) {
      if (run.member.card.carrying !== this.isCarrying(run)) this.show(run)
    }
  }

  /** The application, or the member itself, has the next move. */
  isCarrying(run: MemberRun): boolean {
    const { mates, work } = this.deps
    const { member, routing } = run
    const isLed = mates.managerOf(member) !== null && !member.record.stopped
    if (routing || !isLed || isSettlingSpec(run) || isReported(run)) return false
    const next = work.next(member)
    return this.carrying().isOn(run) || next.kind !== 'rest' || next.on === 'itself'
  }

  /** The member works again on what a restart had cut off, whoever sent it on. */
  takeUp(member: SessionRuntime): MemberRun | null {
    const { ledger, runs, store } = this.deps
    const { id, state, stopped } = member.record
    if (state !== 'running' || stopped) return null
    const record = store.all().find(({ memberId }) => memberId === id)
    const entry = record && ledger.current(id)
    if (!entry || !isCutOff(entry)) return null
    const run = runOf(member, record)
    runs.set(id, run)
    ledger.patch(id, { end: null, reportedAt: null })
    this.show(run)
    return run
  }

  /** Without a report: nobody carries it any more. */
  stop(run: MemberRun): void {
    if (!this.isCurrent(run)) return
    this.deps.ledger.patch(run.record.memberId, { stoppedAt: Date.now() })
    this.drop(run)
  }

  /** The file keeps one that a restart cut off: its member may go on with it. */
  drop(run: MemberRun): void {
    if (!this.isCurrent(run)) return
    const { ledger, refresh, runs, store } = this.deps
    const { memberId } = run.record
    this.carrying().interrupt(run)
    runs.delete(memberId)
    const entry = ledger.current(memberId)
    if (!entry || !isCutOff(entry)) void store.remove(memberId)
    change(run.member.card, { routing: false, carrying: false, reviewing: false, ci: null })
    refresh(run.member)
  }
}
