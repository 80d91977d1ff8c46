import {
  type Account,
  type AccountView,
  type Identity,
  type IdentityCheck,
  isDefaultAccount,
} from '../../shared/accounts/accounts'
import { accountLabel, accountReady, planLabel } from '../../shared/accounts/labels'
import type { UsageLimits } from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'

interface AccountState {
  account: Account
  identity: Identity | null
  check: IdentityCheck
  limits: UsageLimits | null
  isDefault: boolean
  repoCount: number
}

/** One account as the page shows it. */
export function accountView(state: AccountState): AccountView {
  const { account, identity, check, limits, isDefault, repoCount } = state
  return {
    id: account.id,
    kind: account.kind,
    label: accountLabel(account, identity, check),
    detail: detailOf(account, identity, check),
    identity,
    isDefault,
    builtin: isDefaultAccount(account),
    ready: accountReady(account, identity),
    check,
    repoCount,
    limits,
    region: (account.kind === 'bedrock' && account.region) || null,
  }
}

/** The second line. Of the extra variables it tells only how many: they may hold tokens. */
export function detailOf(
  account: Account,
  identity: Identity | null,
  check: IdentityCheck,
): string {
  const texts = t.accounts.ai
  const line = (...parts: string[]) => parts.filter(Boolean).join(' · ')
  if (account.kind === 'bedrock') {
    const variables = Object.keys(account.env).length
    return line(
      account.region || texts.regionFromProfile,
      variables > 0 ? texts.envCount(variables) : '',
    )
  }
  if (identity) return line(planLabel(identity.subscriptionType), identity.email)
  if (check === 'loading') return ''
  return check === 'failed' ? texts.identityUnreadable : texts.loginRequired
}
