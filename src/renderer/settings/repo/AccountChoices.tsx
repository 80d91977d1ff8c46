import type { AccountView } from '../../../shared/accounts/accounts'
import { t } from '../../../shared/i18n'
import { AccountMark, Skeleton } from '../../accounts/marks'
import { ChoiceList, ChoiceRow } from './ChoiceRow'

interface AccountChoicesProps {
  accounts: AccountView[]
  /** An account's id. */
  selected: string
  onPick(accountId: string): void
  disabled?: boolean
}

/** Any account can be chosen, also one that has to log in first: the mark says so. */
export function AccountChoices({ accounts, selected, onPick, disabled }: AccountChoicesProps) {
  const texts = t.accountUi
  return (
    <ChoiceList label={texts.ai}>
      {accounts.map(account => (
        <ChoiceRow
          key={account.id}
          label={account.label + (account.isDefault ? texts.defaultMark : '')}
          monogram={account.label}
          detail={account.detail}
          checked={account.id === selected}
          disabled={disabled}
          warning={<AccountMark account={account} className="badge" attr="data-account-mark" />}
          onPress={() => onPick(account.id)}
          data-account-choice={account.id}
        >
          {account.check === 'loading' && (
            <>
              <Skeleton className="monogram-md" />
              <span className="spoken">{texts.loading}</span>
              <Skeleton width="140px" />
              <Skeleton className="repo-choice-detail" width="220px" />
            </>
          )}
        </ChoiceRow>
      ))}
    </ChoiceList>
  )
}
