import { t } from '../i18n'
import type { MailLevel } from './mail-accounts'
import { scopesOf } from './mail-levels'

/** What the user sends to the administrator. The address is null while nobody has learnt it. */
export function adminRequestText(email: string | null, clientId: string, level: MailLevel): string {
  return t.mail.adminRequest({ email, clientId, scopes: scopesOf(level) })
}
