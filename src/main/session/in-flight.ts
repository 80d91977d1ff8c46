import { t } from '../../shared/i18n'
import { shorten } from '../../shared/long-text'
import type { EventKind, SessionEvent } from '../../shared/session/events'
import { toChatItems } from '../../shared/session/transcript'
import type { SessionRuntime } from './runtime'

const MAX_TEXT = 400

/** In a team most turns begin with letters, and a member may never hear from the user. */
const BEGINNINGS: EventKind[] = ['user_echo', 'team_message', 'handoff_told', 'context_rebuilt']
const isBeginning = ({ kind }: SessionEvent) => BEGINNINGS.includes(kind)

/**
 * The turn that runs now, written out for a branch of the session; null when none runs. The
 * conversation that it is copied from doesn't hold that turn yet.
 */
export async function inFlightOf(session: SessionRuntime): Promise<string | null> {
  const { state } = session.record
  if (state !== 'running' && state !== 'waiting_permission') return null
  const events = await session.latestEvents(found => found.some(isBeginning))
  const turn = events.slice(Math.max(0, events.findLastIndex(isBeginning)))
  const { inFlightHead, inFlightRequest, inFlightTool, inFlightSaid } = t.prompt.team
  const lines = toChatItems(turn).flatMap(row => {
    if (row.kind === 'user' || row.kind === 'host')
      return inFlightRequest(shorten(row.text, MAX_TEXT))
    if (row.kind === 'team-letter' && row.letter.role === 'assignment') {
      return inFlightRequest(shorten(row.letter.text, MAX_TEXT))
    }
    if (row.kind === 'tool') return inFlightTool(shorten(row.label, MAX_TEXT), row.done)
    return row.kind === 'assistant' ? inFlightSaid(shorten(row.text, MAX_TEXT)) : []
  })
  return [inFlightHead, ...lines].join('\n')
}
