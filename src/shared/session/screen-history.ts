import { asRecord } from '../read'
import type { RecordedEvent, SessionEvent } from './events'
import { parseTeamCall } from './team-call'

// The window never gets a session's events as heavy as the log holds them. Few tool results are
// long, but those few make up most of its bytes.

/** A longer tool result is cut to this length; the window fetches the rest when it is read. */
export const RESULT_CAP = 20_000

/** Stored copies for the screen are made anew when this changes: raise it with every new rule. */
export const SCREEN_RULES_VERSION = 1

/**
 * The event as the window may see it. `teamCalls` remembers the `vantrel` calls of the session, whose
 * results stay whole, so it must see every tool call before its result.
 */
export function capToolResult(event: SessionEvent, teamCalls: Set<string>): SessionEvent {
  if (event.kind === 'tool_use') {
    if (event.name === 'Bash' && parseTeamCall(asRecord(event.input).command)) {
      teamCalls.add(event.id)
    }
    return event
  }
  if (event.kind !== 'tool_result') return event
  const { content } = event
  if (content.length <= RESULT_CAP || teamCalls.has(event.toolUseId)) return event
  return { ...event, content: content.slice(0, RESULT_CAP), fullLength: content.length }
}

/** Lightens a list, event by event. What is light already stays as it is. */
export function toScreenEvents(
  events: SessionEvent[],
  teamCalls: Set<string> = new Set(),
): SessionEvent[] {
  return events.map(event => {
    if (event.kind === 'init' && event.slashCommands.length > 0) {
      return { ...event, slashCommands: [] }
    }
    if (event.kind === 'commands_changed' && event.commands.length > 0) {
      return { ...event, commands: [] }
    }
    return capToolResult(event, teamCalls)
  })
}

/** Throws when the bytes hold no list: the caller then asks for the history unpacked. */
export function unpackScreenHistory(bytes: Uint8Array): RecordedEvent[] {
  const events: unknown = JSON.parse(new TextDecoder().decode(bytes))
  if (!Array.isArray(events)) throw new Error('not an array')
  return events.map((event, seq) => ({ seq, event }))
}
