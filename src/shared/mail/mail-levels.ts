import { isOneOf } from '../read'
import { MAIL_LEVELS, type MailLevel } from './mail-accounts'

/** What sessions can ask of a mail account, in the order in which it is explained. */
export const MAIL_VERBS = ['search', 'read', 'draft', 'send', 'mark', 'label', 'archive'] as const
export type MailVerb = (typeof MAIL_VERBS)[number]

const SCOPE = 'https://www.googleapis.com/auth/'

/**
 * The smallest sets that cover the verbs. Google has none for drafting without sending: that nothing
 * is sent without a press is the application's own rule. The scope for deleting is never asked.
 */
const LEVELS: Record<MailLevel, { scopes: string[]; verbs: readonly MailVerb[] }> = {
  read: { scopes: ['gmail.readonly'], verbs: ['search', 'read'] },
  write: {
    scopes: ['gmail.readonly', 'gmail.compose'],
    verbs: ['search', 'read', 'draft', 'send'],
  },
  organize: { scopes: ['gmail.modify'], verbs: MAIL_VERBS },
}

export function scopesOf(level: MailLevel): string[] {
  return LEVELS[level].scopes.map(name => SCOPE + name)
}

export function levelAllows(level: MailLevel, verb: MailVerb): boolean {
  return LEVELS[level].verbs.includes(verb)
}

export function isMailLevel(value: unknown): value is MailLevel {
  return isOneOf(MAIL_LEVELS, value)
}
