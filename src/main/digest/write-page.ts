import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { Variables } from '../driver/types'
import { toasts } from '../shell/toast-bus'
import type { DigestEngine } from '../side-runs/digest-engine'
import { PassingFailure } from '../side-runs/job-queue'
import { checkCatchupBody } from './check-body'
import { headingOf } from './page-html'
import { buildCatchupRetryPrompt, buildSpecPrompt } from './prompts'

const MAX_HEAD = 200

/** What the writer works from, and where it may read. */
export interface PageOrder {
  request: string | null
  /** The session's changes and its conversation. */
  material: string
  worktreePath: string
  /** Null leaves the choice to the command line. */
  model: string | null
  env?: Variables
}

/** The answer is no page; the message is how it begins. */
export class NotShaped extends PassingFailure {}

/**
 * Has the body of a spec page written, and once rewritten when it breaks the rules of readability.
 * Rejects without a main heading, which every page has.
 */
export async function writePage(
  engine: DigestEngine,
  { request, material, worktreePath, ...terms }: PageOrder,
  signal: AbortSignal,
): Promise<string> {
  const prompt = buildSpecPrompt(request, material)
  const first = bodyOf(await engine.specPage(prompt, { ...terms, signal, cwd: worktreePath }))
  const check = checkCatchupBody(first)
  let body = first
  if (!check.ok) {
    try {
      const retry = buildCatchupRetryPrompt(first, check)
      const second = bodyOf(await engine.specRewrite(retry, { ...terms, signal }))
      if (headingOf(second) !== null) body = second
    } catch (error) {
      if (signal.aborted) throw error
      toasts.show(t.digest.retryFailed(messageOf(error)), error)
    }
  }
  if (headingOf(body) === null) throw new NotShaped(body.slice(0, MAX_HEAD))
  return body
}

/** Without the greeting before it and the code fence around it, which no writer quite gives up. */
function bodyOf(answer: string): string {
  const start = answer.search(/<h1[\s>]/i)
  const body = start < 0 ? answer : answer.slice(start)
  const fence = body.lastIndexOf('\n```')
  return (fence >= 0 && !body.includes('<', fence) ? body.slice(0, fence) : body).trim()
}
