import type { MailSendResult, SessionEvent } from './events'
import type { MailSendEntry, SessionSnapshot } from './snapshot'

/** Folds the confirmations of one session's mails. */
export function reduceMailSends(entries: MailSendEntry[], event: SessionEvent): MailSendEntry[] {
  switch (event.kind) {
    case 'mail_send_asked': {
      const { kind: _, ...card } = event
      const asked = { ...card, settled: null, settledAt: null, uncertain: false }
      const known = entries.find(entry => entry.draftId === event.draftId)
      if (!known) return [...entries, asked]
      // A result that `claude` wasn't told yet must not get lost under a new card.
      return known.settled ? entries : replace(entries, event.draftId, () => asked)
    }
    case 'mail_send_settled':
      return replace(entries, event.draftId, entry => ({
        ...entry,
        settled: outcomeOf(event),
        settledAt: event.settledAt ?? null,
      }))
    case 'mail_send_uncertain':
      return replace(entries, event.draftId, entry => ({ ...entry, uncertain: true }))
    case 'mail_send_refused':
      return replace(entries, event.draftId, entry => ({ ...entry, uncertain: false }))
    case 'mail_send_told':
      return entries.filter(entry => entry.draftId !== event.draftId)
    default:
      return entries
  }
}

/** A draft that was gone may have been sent from Gmail itself. */
export function outcomeOf({
  result,
}: Extract<SessionEvent, { kind: 'mail_send_settled' }>): MailSendResult {
  return result === 'gone' ? 'unknown' : result
}

function replace(
  entries: MailSendEntry[],
  draftId: string,
  change: (entry: MailSendEntry) => MailSendEntry,
): MailSendEntry[] {
  return entries.map(entry => (entry.draftId === draftId ? change(entry) : entry))
}

/** How many cards wait for the user. */
export function openMailSends(snapshot: SessionSnapshot): number {
  return snapshot.mailSends.filter(entry => entry.settled === null).length
}

/** `untold`: settled, but `claude` doesn't know yet. */
export function mailSendPending(snapshot: SessionSnapshot): { open: number; untold: number } {
  const open = openMailSends(snapshot)
  return { open, untold: snapshot.mailSends.length - open }
}
