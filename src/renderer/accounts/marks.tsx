import './marks.css'
import type { AccountView } from '../../shared/accounts/accounts'
import { monogramOf } from '../../shared/accounts/labels'
import { t } from '../../shared/i18n'
import { knownNotReady } from '../usage/account-usage'

/** Stands for an account: a square, as round marks are states, and of one colour for all. */
export function Monogram({ label, size = 'md' }: { label: string; size?: 'md' | 'sm' }) {
  return (
    <span className={`monogram monogram-${size}`} data-account="monogram" aria-hidden="true">
      {monogramOf(label)}
    </span>
  )
}

/** Keeps the place of something that is still being read. */
export function Skeleton({ width, className = '' }: { width?: string; className?: string }) {
  return <span className={`skeleton ${className}`} style={{ width }} aria-hidden="true" />
}

interface AccountMarkProps {
  account: AccountView
  className: string
  /** The attribute that says which mark it is. */
  attr: `data-${string}`
}

/** What keeps an account from running. Silent while its login is still being read. */
export function AccountMark({ account, className, attr }: AccountMarkProps) {
  if (knownNotReady(account)) {
    return (
      <span className={className} {...{ [attr]: 'not-ready' }}>
        {t.accountUi.notLoggedIn}
      </span>
    )
  }
  if (account.check !== 'failed') return null
  return (
    <span className={`${className} unknown`} title={account.detail} {...{ [attr]: 'unreadable' }}>
      {t.accountUi.unreadable}
    </span>
  )
}
