import { useEffect, useRef, useState } from 'react'
import {
  type AccountView,
  DEFAULT_ACCOUNT_ID,
  type RepoAccount,
} from '../../shared/accounts/accounts'
import { nameAmong } from '../../shared/accounts/labels'
import { t } from '../../shared/i18n'
import { type ActionResult, messageOf } from '../../shared/result'
import { isNextUi } from '../appearance/appearance'
import { PickField } from '../pick/PickField'
import { useDispatch, useStore } from '../store/use-store'
import { useToast } from '../toast/Toasts'
import { defaultViewOf } from '../usage/account-usage'
import { AccountMark, Monogram } from './marks'

interface RepoAccountFieldProps {
  /** Empty while no repository is chosen. */
  repoPath: string
  disabled?: boolean
  /** A picked account is on its way to the disk, for whoever must not start before it is there. */
  onSaving?(saved: Promise<ActionResult>): void
}

/** Chooses the account that a repository runs on, and saves it at once. */
export function RepoAccountField(props: RepoAccountFieldProps) {
  // Another repository starts over, and answers for the one before change nothing here.
  return <AccountOfOne key={props.repoPath} {...props} />
}

function AccountOfOne({ repoPath, disabled = false, onSaving }: RepoAccountFieldProps) {
  const accounts = useStore(state => state.accounts)
  const known = useStore(state => state.accountsFrom !== null)
  const [status, setStatus] = useState<RepoAccount | null>(null)
  const [error, setError] = useState<string | null>(null)
  const { picked, pick } = useAccountPick({ repoPath, setStatus, setError, onSaving })

  useEffect(() => {
    if (repoPath === '') return
    window.quorl.repoAccount(repoPath).then(setStatus, (failure: unknown) => {
      setError(messageOf(failure))
    })
  }, [repoPath])

  if (status && status.key === null) {
    return (
      <p className="note" data-repo-account="blocked">
        {status.reason}
      </p>
    )
  }
  const ready = status !== null && known
  const fallback = defaultViewOf(accounts)?.id ?? DEFAULT_ACCOUNT_ID
  const shownId = picked ?? status?.accountId ?? fallback
  const shown = accounts.find(account => account.id === shownId)
  const nameOf = (account: AccountView) => nameAmong(accounts, account)
  const label = shown ? nameOf(shown) : shownId
  const untilRepo = repoPath === '' && isNextUi(document.documentElement)
  return (
    <div className="repo-account" data-repo-account={ready ? 'field' : undefined}>
      <PickField
        name="account"
        label={t.accountUi.ai}
        value={
          ready && (
            <>
              <span className="clip" title={label} data-repo-account="current">
                {label}
              </span>
              {shown && <Mark account={shown} />}
            </>
          )
        }
        placeholder={untilRepo ? t.nextSideA.accountUntilRepo : ''}
        candidates={query => accounts.filter(account => isNamed(nameOf(account), query))}
        keyOf={account => account.id}
        labelOf={nameOf}
        renderRow={account => <AccountRow account={account} name={nameOf(account)} />}
        selectedKey={shownId}
        onPick={account => pick(account.id)}
        disabled={disabled || !ready}
      />
      {error && (
        <p className="failure" role="alert" data-repo-account="error">
          {error}
        </p>
      )}
    </div>
  )
}

function isNamed(name: string, query: string): boolean {
  return name.toLowerCase().includes(query.trim().toLowerCase())
}

function AccountRow({ account, name }: { account: AccountView; name: string }) {
  return (
    <>
      <Monogram label={account.label} size="sm" />
      <span>
        {name}
        {account.isDefault && t.accountUi.defaultMark}
      </span>
      <Mark account={account} />
    </>
  )
}

function Mark({ account }: { account: AccountView }) {
  return <AccountMark account={account} className="badge" attr="data-repo-account" />
}

interface PickDeps {
  repoPath: string
  setStatus(change: (status: RepoAccount | null) => RepoAccount | null): void
  setError(error: string | null): void
  onSaving?(saved: Promise<ActionResult>): void
}

/** Only the latest pick may change what is shown; how an earlier one was refused is said aside. */
function useAccountPick({ repoPath, setStatus, setError, onSaving }: PickDeps) {
  const dispatch = useDispatch()
  const notify = useToast()
  const [picked, setPicked] = useState<string | null>(null)
  const latest = useRef(0)

  useEffect(
    () => () => {
      latest.current++
    },
    [],
  )

  const pick = (accountId: string) => {
    const turn = ++latest.current
    setPicked(accountId)
    setError(null)
    const saved = window.quorl
      .setRepoAccount(repoPath, accountId)
      .catch((error: unknown): ActionResult => ({ ok: false, reason: messageOf(error) }))
    onSaving?.(saved)
    saved.then(result => {
      if (result.ok) {
        // What a later pick falls back to when it is refused.
        setStatus(status => status && { ...status, accountId })
        dispatch({ type: 'settingsSaved' })
      } else if (turn === latest.current) {
        setPicked(null)
        setError(result.reason)
      } else notify('error', result.reason)
    })
  }
  return { picked, pick }
}
