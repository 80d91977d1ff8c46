import { MailBook, type MailBookDeps } from './mail-book'

/** What the sessions' hub needs of mail. */
export interface MailFacade {
  command: MailBook['command']
  hasAccounts(): boolean
  /** For the cards on which the person sends. */
  gmail: Pick<MailBook, 'draftCard' | 'sendDraft'>
  onTurnStarted(sessionId: string): void
  forget(sessionId: string): void
}

export function openMail(deps: MailBookDeps): MailFacade {
  const book = new MailBook(deps)
  return {
    command: (...call) => book.command(...call),
    hasAccounts: () => deps.accounts.list().length > 0,
    gmail: book,
    onTurnStarted: id => book.noteTurnStarted(id),
    forget: id => book.forget(id),
  }
}
