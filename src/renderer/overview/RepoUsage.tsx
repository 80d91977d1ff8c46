import type { AccountView } from '../../shared/accounts/accounts'
import { t } from '../../shared/i18n'
import { AccountUsage } from '../usage/AccountUsage'
import { repoAccountSign } from '../usage/account-usage'

/** What the shown repository runs on, and how much of it is used up. */
export function RepoUsage({ account }: { account: AccountView }) {
  const sign = repoAccountSign(account)
  if (account.kind === 'bedrock') {
    return (
      <div
        className="repo-usage float clip"
        data-repo-usage="bedrock"
        title={t.overview.repoBedrock(sign)}
      >
        {sign}
      </div>
    )
  }
  return (
    <div className="repo-usage float" data-repo-usage="login">
      {/* What another account was asked for is none of this one's news. */}
      <AccountUsage
        key={account.id}
        limits={account.limits}
        owner={sign}
        onRefresh={() => window.quorl.refreshUsageLimits(account.id)}
      />
    </div>
  )
}
