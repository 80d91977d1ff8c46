import type { AccountView, RepoAccount } from '../../shared/accounts/accounts'
import { fmtClock, type Meter, toMeters, type UsageLimits } from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'

/** When a figure on the screen turns stale (epoch ms); null when none will. */
export function nextResetAt(limits: UsageLimits | null, now = Date.now()): number | null {
  const times = (limits?.windows ?? [])
    .map(({ resetsAt }) => (resetsAt === null ? Number.NaN : Date.parse(resetsAt)))
    .filter(at => at > now)
  return times.length > 0 ? Math.min(...times) : null
}

/** The fullest window: the first one may stand at 4 % while the week is nearly used up. */
export function worstMeter(limits: UsageLimits | null, now = Date.now()): Meter | null {
  return toMeters(limits, now).reduce<Meter | null>(
    (worst, meter) => (worst && worst.utilization >= meter.utilization ? worst : meter),
    null,
  )
}

/** Only then may an account be called not logged in. */
export function knownNotReady({ check, ready }: AccountView): boolean {
  return check === 'done' && !ready
}

export function defaultViewOf(accounts: AccountView[]): AccountView | null {
  return accounts.find(account => account.isDefault) ?? null
}

/**
 * The account that sessions of a repository run on. Null while its status is unknown: the figures of
 * the default account would be wrong for a repository with another one.
 */
export function accountOfRepo(
  accounts: AccountView[],
  status: RepoAccount | undefined,
): AccountView | null {
  if (!status) return null
  if (status.accountId === null) return defaultViewOf(accounts)
  return accounts.find(account => account.id === status.accountId) ?? null
}

/** Names the account where a repository is shown. */
export function repoAccountSign({ kind, label, region, isDefault }: AccountView): string {
  if (kind === 'bedrock') return region ? `${label} · ${region}` : label
  // Said aloud, so that nobody takes a repository without a link for a forgotten one.
  return isDefault ? t.accountUi.defaultSign(label) : label
}

/** By label, the repositories whose account is nearly used up, each with its fullest window. */
export function pressedRepoMeters(
  tabs: { repo: string; repoPath: string }[],
  statuses: Readonly<Record<string, RepoAccount>>,
  accounts: AccountView[],
  now = Date.now(),
): Map<string, Meter> {
  const pressed = new Map<string, Meter>()
  for (const { repo, repoPath } of tabs) {
    const account = accountOfRepo(accounts, statuses[repoPath])
    const meter = worstMeter(account?.limits ?? null, now)
    if (meter && meter.level !== 'normal') pressed.set(repo, meter)
  }
  return pressed
}

/** Tells times of the clock: nothing would redraw "in 5 minutes" in a window at rest. */
export function meterTitle({ longLabel, utilization, resetsAt }: Meter, fetchedAt: number): string {
  const texts = t.viewer.usage
  const reset = resetsAt === null ? '' : texts.resetsAt(fmtClock(resetsAt))
  return texts.limitTitle(longLabel, utilization, reset, fmtClock(fetchedAt))
}
