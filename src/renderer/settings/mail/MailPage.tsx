import './mail.css'
import { useRef } from 'react'
import { t } from '../../../shared/i18n'
import { useKeptHands } from '../../keys/use-kept-hands'
import { Spinner } from '../../motion/marks'
import { SYSTEM } from '../../platform'
import { AddMailAccount } from './AddMailAccount'
import { MailAccountRow } from './MailAccountRow'
import { type MailAccountsControl, useMailAccounts } from './use-mail-accounts'

/** The Gmail accounts that sessions may use, and how to add one. */
export function MailPage() {
  const mail = useMailAccounts()
  const { accounts, notice } = mail
  const texts = t.mail.page
  const page = useRef<HTMLDivElement>(null)
  useKeptHands(page)
  // Only a Mac has a keychain. Elsewhere the key to the accounts lies beside them, and each session
  // runs as the same user.
  const isGuarded = SYSTEM === 'mac'
  return (
    <div className="mail-page" ref={page} tabIndex={-1} data-mail-page="">
      <p>{texts.how}</p>
      {!isGuarded && <p className="tone-waiting">{texts.unguarded}</p>}
      {notice && <Notice {...notice} mail={mail} />}
      <section>
        <h4>{texts.accounts}</h4>
        {accounts === null ? (
          <p className="muted" role="status">
            <Spinner />
          </p>
        ) : accounts.length === 0 ? (
          <p className="muted" data-mail="none">
            {texts.none}
          </p>
        ) : (
          <ul className="mail-accounts">
            {accounts.map(account => (
              <MailAccountRow key={account.id} account={account} mail={mail} />
            ))}
          </ul>
        )}
      </section>
      <AddMailAccount mail={mail} />
    </div>
  )
}

interface NoticeProps {
  text: string
  adminText?: string
  mail: MailAccountsControl
}

function Notice({ text, adminText, mail }: NoticeProps) {
  const texts = t.mail.page
  return (
    <div className="mail-notice" role="alert" data-mail="notice">
      <p className="tone-waiting">{text}</p>
      {adminText !== undefined && (
        <button
          type="button"
          className="btn small primary"
          data-mail="copy-admin"
          onClick={() => mail.copy(adminText)}
        >
          {texts.copyAdmin}
        </button>
      )}
      <button type="button" className="btn small" data-mail="dismiss" onClick={mail.dismiss}>
        {texts.dismiss}
      </button>
    </div>
  )
}
