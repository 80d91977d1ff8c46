import type { AccountView } from '../../shared/accounts/accounts'
import { t } from '../../shared/i18n'
import { Monogram, Skeleton } from '../accounts/marks'
import { Icon } from '../icons/Icon'
import { defaultViewOf } from '../usage/account-usage'

export function WorktimeButton({ onOpen }: { onOpen(): void }) {
  return (
    <button
      type="button"
      className="btn quiet icon"
      data-worktime="open"
      title={t.worktime.open}
      aria-label={t.worktime.open}
      onClick={onOpen}
    >
      <Icon name="clock" />
    </button>
  )
}

export function TrashButton({ count, onOpen }: { count: number; onOpen(): void }) {
  const name = t.trash.openAria(count)
  return (
    <button
      type="button"
      className={count > 0 ? 'btn quiet figures' : 'btn quiet icon'}
      data-trash="open"
      data-trash-count={count}
      title={name}
      aria-label={name}
      onClick={onOpen}
    >
      <Icon name="trash" />
      {count > 0 && count}
    </button>
  )
}

/** `attention`: something that the application needs is missing on this Mac. */
export function SetupButton({ attention, onOpen }: { attention: boolean; onOpen(): void }) {
  return (
    <button
      type="button"
      className="btn quiet icon setup-button"
      data-setup="open"
      data-setup-attention={attention || undefined}
      title={attention ? t.setup.buttonAttention : t.setup.buttonLabel}
      aria-label={t.setup.buttonLabel}
      onClick={onOpen}
    >
      <Icon name="settings" size={18} />
      {attention && <span className="dot tone-waiting" aria-hidden="true" />}
    </button>
  )
}

export interface AccountButtonProps {
  /** Null until they are known. */
  accounts: AccountView[] | null
  /** Without it this is a sign only. */
  onOpen?(): void
}

/** Always in sight, so that the user knows which account pays. */
export function AccountButton({ accounts, onOpen }: AccountButtonProps) {
  const primary = accounts && (defaultViewOf(accounts) ?? accounts[0])
  const label = primary?.label ?? t.accountUi.notLoggedIn
  // Nobody is called logged out before the login has been read.
  const loading = !accounts || primary?.check === 'loading'
  const content = loading ? (
    <>
      <Skeleton className="monogram-sm" />
      <Skeleton width="72px" />
    </>
  ) : (
    <>
      <Monogram label={label} size="sm" />
      <span className="clip">{label}</span>
    </>
  )
  const common = {
    'data-account': 'button',
    title: loading ? t.accountUi.loading : titleOf(primary),
  }
  return onOpen ? (
    <button type="button" className="btn quiet account-button" onClick={onOpen} {...common}>
      {content}
    </button>
  ) : (
    <span className="account-button" {...common}>
      {content}
    </span>
  )
}

function titleOf(primary: AccountView | null | undefined): string {
  const texts = t.accountUi
  if (primary?.check === 'failed') return primary.detail
  return primary?.ready ? texts.buttonReady(primary.label) : texts.buttonNotReady
}
