import { inEveryLocale } from '../i18n'
import type { SpecPhase } from './snapshot'

/** `madeStale`: a spec page was made, but the conversation moved on while it was being written. */
export type SpecTrigger = 'requested' | 'instructed' | 'made' | 'madeStale' | 'ended'

const SPEC_TRANSITIONS: Record<SpecPhase, Record<SpecTrigger, SpecPhase>> = {
  none: row('none'),
  asked: row('talking'),
  talking: row('talking'),
  sheet: row('stale'),
  stale: row('stale'),
  closed: row('closed'),
}

/** Only a plain instruction leads to different places. */
function row(instructed: SpecPhase): Record<SpecTrigger, SpecPhase> {
  return { requested: 'asked', instructed, made: 'sheet', madeStale: 'stale', ended: 'closed' }
}

export function specTransition(phase: SpecPhase, trigger: SpecTrigger): SpecPhase {
  return SPEC_TRANSITIONS[phase][trigger]
}

/**
 * An instruction asks for a spec when it carries the contract, in whichever language and wording it
 * was written at the time.
 */
export function specTriggerOf(text: string): SpecTrigger {
  const contracts = inEveryLocale(({ prompt }) => [prompt.specContract, ...prompt.specContractPast])
  return contracts.flat().some(contract => text.includes(contract)) ? 'requested' : 'instructed'
}
