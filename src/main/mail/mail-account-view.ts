import type { MailAccountView } from '../../shared/mail/mail-accounts'
import type { MailLedger, StoredMailAccount } from './mail-ledger-store'

export function viewOf(
  { id, email, level, state, clientId }: StoredMailAccount,
  { defaultId }: MailLedger,
): MailAccountView {
  return { id, email, level, state, clientId, isDefault: id === defaultId }
}
