import './usage.css'
import {
  clampPercent,
  levelOf,
  type UsageLevel,
  type UsageLimits,
} from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'
import { groupDigits } from '../../shared/numbers'
import type { ContextFill } from '../../shared/session/card'
import { meterTitle, nextResetAt, worstMeter } from './account-usage'
import { useResetTick } from './use-reset-tick'

interface UsageMeterProps {
  id: string
  label: string
  /** In percent; may pass 100, unlike the length of the bar. */
  value: number
  percent: number
  level: UsageLevel
  title: string
}

/** How much of something is used up. All bars are of one length, so that they compare. */
export function UsageMeter({ id, label, value, percent, level, title }: UsageMeterProps) {
  return (
    <span className="meter figures" data-meter={id} data-meter-level={level} title={title}>
      <span>{label}</span> <b>{value}%</b>
      <span className="meter-bar" aria-hidden="true">
        <i style={{ transform: `scaleX(${percent / 100})` }} />
      </span>
    </span>
  )
}

/** How full a session's context is. Unknown isn't empty: then it isn't drawn. */
export function ContextMeter({ context }: { context: ContextFill | null }) {
  if (!context) return null
  const { percent, totalTokens, maxTokens } = context
  const texts = t.viewer.usage
  return (
    <UsageMeter
      id="context"
      label={texts.context}
      value={percent}
      percent={clampPercent(percent)}
      level={levelOf(percent)}
      title={texts.contextTitle(groupDigits(totalTokens), groupDigits(maxTokens))}
    />
  )
}

/** The fullest window of an account. */
export function LimitMeter({ limits }: { limits: UsageLimits | null }) {
  useResetTick(nextResetAt(limits))
  const worst = worstMeter(limits)
  if (!limits || !worst) return null
  return (
    <UsageMeter
      id="limit"
      label={t.viewer.usage.limit}
      value={worst.utilization}
      percent={worst.percent}
      level={worst.level}
      title={meterTitle(worst, limits.fetchedAt)}
    />
  )
}
