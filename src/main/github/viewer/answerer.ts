import type { PrAskView } from '../../../shared/github/pr-ask'
import type { WritePhase } from '../../../shared/github/pr-brief'
import type { SideProcess } from '../../side-runs/side-process'

/** Hears of one answer while it is written. */
export interface AnswerEvents {
  onPhase(phase: WritePhase): void
  /** All of it so far. */
  onText(text: string): void
  /** Once, and last. Not after `kill`. */
  onEnd(error: string | null): void
}

/** Answers questions about one pull request, each in the light of those before it. */
export interface Answerer {
  readonly source: PrAskView['source']
  /** Something was answered, so that the next question needs no introduction. */
  readonly begun: boolean
  /** What it is told with the first question. */
  readonly inFlight: string | null
  /** It can't go on: the next question needs another one. */
  readonly lost: boolean
  ask(prompt: string, on: AnswerEvents): SideProcess
  /** Settles when none of its processes is left, and no copy that was made for it. */
  end(): Promise<void>
}
