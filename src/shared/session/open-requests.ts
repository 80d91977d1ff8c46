import type { EventOf, SessionEvent } from './events'

/** The questions that nobody answered and that no later turn has closed. */
export function openRequests(events: SessionEvent[]): string[] {
  const open = new Set<string>()
  for (const event of events) {
    if (event.kind === 'init') open.clear()
    else if (event.kind === 'permission_request') open.add(event.requestId)
    else if (event.kind === 'permission_response' || event.kind === 'permission_cancel') {
      open.delete(event.requestId)
    }
  }
  return [...open]
}

/** The end of a request whose process went away before the answer. */
export function lostRequest(requestId: string): EventOf<'permission_cancel'> {
  return { kind: 'permission_cancel', requestId, lost: true }
}
