import { t } from '../i18n'
import type { RunPhase, RunResult, Workflow } from './workflow'

/** An automatic run, from the approved issue to the merged pull request. */
export interface ConciergeRun {
  /** Number of the issue that holds the agreed spec. */
  parent: number
  title: string
  base: string
  skills: Workflow
  /** Null once the run has ended; `result` then says how. */
  phase: RunPhase | null
  result: RunResult | null
  stopDetail: string | null
  pr: number | null
  ciFixes: number
  reviewFixes: number
  reviewWaitSince: string | null
  conflictFixed: boolean
  startedAt: string
  endedAt: string | null
}

/** What a card shows of the run that drives its session. */
export interface RunMark {
  issue: number
  phase: RunPhase
}

/** The application holds the next move of the session. A paused run waits for the person. */
export function isRunDriving(run: { phase: RunPhase | null } | null | undefined): boolean {
  const phase = run?.phase
  return phase === 'working' || phase === 'ci' || phase === 'merging'
}

export function runPhaseText(phase: RunPhase): string {
  return t.autopilot.phase[phase]
}
