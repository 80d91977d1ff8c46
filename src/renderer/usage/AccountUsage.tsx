import './usage.css'
import { useState } from 'react'
import {
  fmtClock,
  toMeters,
  type UsageLimits,
  type UsageRefreshResult,
} from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { Icon } from '../icons/Icon'
import { meterTitle, nextResetAt } from './account-usage'
import { UsageMeter } from './UsageMeter'
import { useResetTick } from './use-reset-tick'

interface AccountUsageProps {
  limits: UsageLimits | null
  onRefresh(): Promise<UsageRefreshResult>
  /** Whose figures these are, where that isn't plain. */
  owner?: string
}

/** All figures of an account, how old they are, and the button that asks for new ones. */
export function AccountUsage({ limits, onRefresh, owner }: AccountUsageProps) {
  useResetTick(nextResetAt(limits))
  const { busy, error, refresh } = useRefresh(limits?.fetchedAt ?? null, onRefresh)
  const texts = t.viewer.usage
  return (
    <>
      <span className="usage" data-usage="">
        {limits &&
          toMeters(limits).map(meter => (
            <UsageMeter
              key={meter.id}
              id={meter.id}
              label={meter.label}
              value={meter.utilization}
              percent={meter.percent}
              level={meter.level}
              title={meterTitle(meter, limits.fetchedAt)}
            />
          ))}
        {owner && (
          <span className="clip" data-usage-owner="" title={texts.owner(owner)}>
            {owner}
          </span>
        )}
        {limits?.subscriptionType && <span>{limits.subscriptionType}</span>}
        {limits && limits.fetchedAt > 0 && (
          <span className="figures" data-usage-fetched="" title={texts.fetched}>
            {fmtClock(limits.fetchedAt)}
          </span>
        )}
        <button
          type="button"
          className="btn quiet icon small"
          data-usage-refresh={busy ? 'busy' : 'idle'}
          title={texts.refresh}
          aria-label={texts.refresh}
          onClick={refresh}
        >
          <Icon name="refresh" />
        </button>
      </span>
      {error && (
        <span className="usage-error clip" role="status" data-usage-error="" title={error}>
          {error}
        </span>
      )}
    </>
  )
}

/** What went wrong stands until there are newer figures, wherever they come from. */
function useRefresh(fetchedAt: number | null, onRefresh: () => Promise<UsageRefreshResult>) {
  const [waiting, setWaiting] = useState(0)
  const [failure, setFailure] = useState<{ text: string; fetchedAt: number | null } | null>(null)

  const refresh = async () => {
    setWaiting(count => count + 1)
    const result = await onRefresh().catch(
      (error: unknown): UsageRefreshResult => ({ ok: false, error: messageOf(error) }),
    )
    if (!result.ok && result.error) setFailure({ text: result.error, fetchedAt })
    setWaiting(count => count - 1)
  }

  const error = failure && failure.fetchedAt === fetchedAt ? failure.text : null
  return { busy: waiting > 0, error, refresh }
}
