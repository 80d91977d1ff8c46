import { DEFAULT_ACCOUNT_ID } from '../../../shared/accounts/accounts'
import { t } from '../../../shared/i18n'
import { useDispatch, useStore } from '../../store/use-store'
import { defaultViewOf } from '../../usage/account-usage'
import { AccountChoices } from './AccountChoices'
import { ChoiceError, Unread } from './page-parts'
import type { RepoPageProps } from './use-repo-pages'

export function AccountPage({ pages: { account } }: RepoPageProps) {
  const { stored, picked, error, pick } = account
  const accounts = useStore(state => state.accounts)
  const dispatch = useDispatch()
  if (!stored) return <Unread setting="account" />
  if (stored.key === null) {
    return (
      <p className="note" data-repo-account="blocked">
        {stored.reason}
      </p>
    )
  }
  const usual = defaultViewOf(accounts)?.id ?? DEFAULT_ACCOUNT_ID
  return (
    <>
      <AccountChoices
        accounts={accounts}
        selected={picked ?? stored.accountId ?? usual}
        onPick={pick}
      />
      <ChoiceError error={error} data-repo-settings="error" />
      <button
        type="button"
        className="btn"
        data-repo-account="manage"
        onClick={() => dispatch({ type: 'settingsPage', page: 'accounts' })}
      >
        {t.settings.repo.addAccount}
      </button>
    </>
  )
}
