import type { TeamLetter } from '../../shared/session/events'
import { shortId } from '../../shared/session/heading'
import { headingOf, type SessionRuntime } from '../session/runtime'

export function letterFrom(
  sender: SessionRuntime,
  role: TeamLetter['role'],
  text: string,
): TeamLetter {
  return { from: sender.record.id, fromTitle: headingOf(sender), role, text }
}

/** How a letter's text names a session, in both languages. */
export function labelOf(session: SessionRuntime): string {
  return `「${headingOf(session)}」（${shortId(session.record.id)}）`
}
