import { t } from '../i18n'
import type { EventOf, SessionEvent } from './events'

// What a notice means to Vantrel itself stands in its fields: its text may be reworded at any time.

/** Words that never reached `claude`, where the user finds them again. */
export function unsentNotice(words: string): EventOf<'notice'> {
  return { kind: 'notice', text: t.session.notSentNotRunning(words), unsent: words }
}

export function saysUnsent({ text, unsent }: EventOf<'notice'>, words: string): boolean {
  return unsent === words || PAST.unsent.some(head => text === `${head}\n\n${words}`)
}

/** The session's process has ended, or was given up for another. */
export function saysEnded({ text, lost, ended }: EventOf<'notice'>): boolean {
  return lost === true || ended === true || PAST.ended.includes(text)
}

/** The session goes on in a conversation that knows nothing: `claude` or the person has deleted its own. */
export function beginsAnew(event: SessionEvent): boolean {
  if (event.kind === 'conversation_reset') return true
  return event.kind === 'notice' && (event.gone === true || PAST.gone.includes(event.text))
}

/** What was agreed with the user came to nothing, and they know. */
export function saysUnapproved(event: SessionEvent): boolean {
  if (event.kind !== 'notice') return false
  return event.unapproved === true || PAST.unapproved.some(head => event.text.startsWith(head))
}

/**
 * Logs of earlier versions say it by the words alone, as they stood then. Nothing here is ever
 * changed, and nothing needs to be added.
 */
const PAST = {
  unsent: [
    'セッションが動いていないため、この指示は送られませんでした。再開してから送り直してください。',
    'This instruction was not sent because the session is not running. Resume it and send it again.',
  ],
  ended: [
    'セッションが終了しました',
    'Session ended',
    'このターンは中断またはエラーで終了しました',
    'This turn ended with an interruption or error',
  ],
  unapproved: [
    'おまかせ: 仕様書を承認できませんでした（',
    'Autopilot: could not approve the spec (',
  ],
  gone: [
    'このセッションのこれまでの会話が claude に残っていません。以前のやり取りを知らない、新しい会話で続けます',
    "claude has lost this session's earlier conversation. It goes on in a new one that knows nothing of it",
    'このセッションの以前の会話が claude に残っていないため、新しい会話で続けます。これまでのやり取りは引き継がれません',
    'claude no longer has the earlier conversation of this session, so it goes on in a new one that does not know what was said before',
  ],
}
