import { change } from '../../../shared/change'
import { isBusy } from '../../session/at-rest'
import type { SessionRuntime } from '../../session/runtime'
import type { MemberRunStore } from '../../stores/member-run-store'
import { isOpen, type TeamLedgerBook } from '../ledger-book'
import type { LetterBook } from '../letters'
import type { LimitResumes } from '../limit-resumes'
import type { TeamMates } from '../mates'
import type { MemberCarrying } from './member-carrying'
import { isReported, type MemberRun, runOf } from './member-run'

export interface RunWaitsDeps {
  store: Pick<MemberRunStore, 'load' | 'all' | 'remove'>
  sessionOf(sessionId: string): SessionRuntime | undefined
  mates: TeamMates
  letters: Pick<LetterBook, 'next'>
  ledger: Pick<TeamLedgerBook, 'current'>
  resumes: Pick<LimitResumes, 'of'>
  /** Its manager has read what it wrote, and ended its turn. */
  hasLeftIt(member: SessionRuntime): boolean
  /** By the member's id. */
  runs: Map<string, MemberRun>
  carrying: MemberCarrying
  /** Saves and shows what has changed. */
  keep(run: MemberRun): Promise<void>
  show(run: MemberRun): void
}

/** Runs that no turn of their members moves: they wait for the next start, or for their manager. */
export class RunWaits {
  constructor(private readonly deps: RunWaitsDeps) {}

  /** Takes up the runs of the last start. */
  async restore(): Promise<void> {
    const { ledger, mates, resumes, runs, sessionOf, show, store } = this.deps
    await store.load()
    for (const record of store.all()) {
      const { memberId } = record
      const member = sessionOf(memberId)
      const entry = ledger.current(memberId)
      const isOver = entry !== null && !isOpen(entry)
      if (!member || member.record.groupId === null || mates.isManager(member) || isOver) {
        void store.remove(memberId)
        continue
      }
      const run = runOf(member, record)
      runs.set(memberId, run)
      // A limit that nobody books any more leaves it to the person, who can resume all at once.
      const isHeld = member.snapshot.stop.reason?.kind === 'rate_limit'
      if (member.record.stopped) run.resting = 'interrupted'
      else if (isHeld || resumes.of(memberId) !== null) run.resting = 'stopped'
      else run.left = !record.asked
      run.orphan = mates.managerOf(member) === null
      this.goOn(run)
      show(run)
    }
  }

  /**
   * A team may have lost its manager, or have one again; letters may wait for somebody; and a manager may
   * have left it at what a member wrote in the middle of its work.
   */
  look(): void {
    const { carrying, hasLeftIt, keep, letters, mates, runs, show } = this.deps
    for (const run of [...runs.values()]) {
      if (this.isLeftToManager(run) && hasLeftIt(run.member)) {
        run.record.asked = false
        carrying.begin(run)
        void keep(run)
      }
      const orphan = mates.managerOf(run.member) === null
      const next = letters.next(run.member)
      const held = next.kind === 'rest' && (next.on === 'person' || next.on === 'manager')
      if (run.orphan === orphan && run.held === held) continue
      change(run, { orphan, held })
      this.goOn(run)
      show(run)
    }
  }

  /** Its work goes on by itself once its manager has read what it wrote. */
  isLeftToManager(run: MemberRun): boolean {
    const { member, record } = run
    return isReported(run) && !record.policy && !member.record.stopped && !isBusy(member)
  }

  private goOn(run: MemberRun): void {
    if (!run.left || run.orphan) return
    run.left = false
    this.deps.carrying.takeUp(run)
  }
}
