import { t } from '../i18n'
import type { CiCheck, CiWatch } from './pull-requests'

export type CiProgress = { done: number; total: number; running: string[] }

/** How far the checks are; null when there are none. */
export function ciProgress(checks: CiCheck[] | undefined): CiProgress | null {
  if (!checks || checks.length === 0) return null
  const running = checks.filter(check => check.state === 'pending').map(check => check.name)
  return { done: checks.length - running.length, total: checks.length, running }
}

/** The one sentence that says a red CI, on the screen and to sessions. */
export function ciRedText(ci: Pick<CiWatch, 'pr' | 'failed'>): string {
  return t.chat.ciRed(ci.pr, ci.failed.join(', ') || t.chat.ciNoNames)
}

export function ciFixInstruction(ci: Pick<CiWatch, 'pr' | 'failed'>): string {
  return t.prompt.ciFix(ciRedText(ci))
}
