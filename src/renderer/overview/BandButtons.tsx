import type { AccountView } from '../../shared/accounts/accounts'
import { t } from '../../shared/i18n'
import { Monogram, Skeleton } from '../accounts/marks'
import { Icon } from '../icons/Icon'
import { useSetupAttention } from '../notices/use-setup-attention'
import { useDispatch, useStore } from '../store/use-store'
import { sessionsIn } from '../trash/find-session'
import { defaultViewOf } from '../usage/account-usage'

export function WorktimeButton() {
  const dispatch = useDispatch()
  return (
    <button
      type="button"
      className="btn quiet icon"
      data-worktime="open"
      title={t.worktime.open}
      aria-label={t.worktime.open}
      onClick={() => dispatch({ type: 'drawer', drawer: { name: 'worktime' } })}
    >
      <Icon name="clock" />
    </button>
  )
}

export function TrashButton() {
  const count = useStore(state => sessionsIn(state.trash?.items ?? []).length)
  const dispatch = useDispatch()
  const name = t.trash.openAria(count)
  return (
    <button
      type="button"
      className={count > 0 ? 'btn quiet figures' : 'btn quiet icon'}
      data-trash="open"
      data-trash-count={count}
      title={name}
      aria-label={name}
      onClick={() => dispatch({ type: 'drawer', drawer: { name: 'trash' } })}
    >
      <Icon name="trash" />
      {count > 0 && count}
    </button>
  )
}

/** The gear. It leads to what the application needs and this Mac lacks, if there is anything. */
export function SetupButton() {
  const attention = useSetupAttention()
  const dispatch = useDispatch()
  return (
    <button
      type="button"
      className="btn quiet icon setup-button"
      data-setup="open"
      data-setup-attention={attention || undefined}
      title={attention ? t.setup.buttonAttention : t.setup.buttonLabel}
      aria-label={t.setup.buttonLabel}
      onClick={() => dispatch({ type: 'appSettings', page: attention ? 'setup' : 'general' })}
    >
      <Icon name="settings" size={18} />
      {attention && <span className="dot tone-waiting" aria-hidden="true" />}
    </button>
  )
}

/** Always in sight, so that the user knows which account pays. */
export function AccountButton() {
  const accounts = useStore(state => (state.accountsFrom ? state.accounts : null))
  const dispatch = useDispatch()
  const primary = accounts && (defaultViewOf(accounts) ?? accounts[0])
  const label = primary?.label ?? t.accountUi.notLoggedIn
  // Nobody is called logged out before the login has been read.
  const loading = !accounts || primary?.check === 'loading'
  return (
    <button
      type="button"
      className="btn quiet account-button"
      data-account="button"
      title={loading ? t.accountUi.loading : titleOf(primary)}
      onClick={() => dispatch({ type: 'appSettings', page: 'accounts' })}
    >
      {loading ? (
        <>
          <Skeleton className="monogram-sm" />
          <Skeleton width="72px" />
        </>
      ) : (
        <>
          {primary && <Monogram label={label} size="sm" />}
          <span className="clip">{label}</span>
        </>
      )}
    </button>
  )
}

function titleOf(primary: AccountView | null | undefined): string {
  const texts = t.accountUi
  if (primary?.check === 'failed') return primary.detail
  return primary?.ready ? texts.buttonReady(primary.label) : texts.buttonNotReady
}
