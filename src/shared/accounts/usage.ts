import { t } from '../i18n'
import { twoDigits } from '../numbers'

export interface UsageWindow {
  key: 'five_hour' | 'seven_day' | 'model'
  /** The model's name; empty for the two fixed windows. */
  name: string
  /** Percent, as received: not rounded, may pass 100. */
  utilization: number
  resetsAt: string | null
}

export interface UsageLimits {
  windows: UsageWindow[]
  fetchedAt: number
  /** Whose figures these are, as far as it was known when asking. */
  orgId: string | null
  subscriptionType: string | null
}

export type UsageRefreshResult = { ok: true } | { ok: false; error: string }

export type UsageLevel = 'normal' | 'warn' | 'crit'

/** One window as it is drawn. */
export interface Meter {
  id: string
  label: string
  longLabel: string
  /** Length of the bar, 0 to 100. */
  percent: number
  /** The figure shown: whole, may pass 100. */
  utilization: number
  level: UsageLevel
  resetsAt: string | null
}

export function clampPercent(value: number): number {
  return Math.min(100, Math.max(0, value))
}

export function levelOf(utilization: number): UsageLevel {
  if (utilization >= 95) return 'crit'
  return utilization >= 80 ? 'warn' : 'normal'
}

function shortLabel({ key, name }: UsageWindow): string {
  const texts = t.viewer.usage
  if (key === 'model') return name
  return key === 'five_hour' ? texts.fiveHourShort : texts.weekShort
}

function windowLabel({ key, name }: UsageWindow): string {
  const texts = t.viewer.usage
  if (key === 'model') return texts.weekModel(name)
  return key === 'five_hour' ? texts.fiveHour : texts.week
}

/** "8/12 06:09" in local time; what is no time comes back as it is. */
export function fmtClock(at: number | string): string {
  const time = new Date(at)
  if (Number.isNaN(time.getTime())) return String(at)
  const day = `${time.getMonth() + 1}/${time.getDate()}`
  return `${day} ${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`
}

export function expired({ resetsAt }: UsageWindow, now: number): boolean {
  return resetsAt !== null && Date.parse(resetsAt) <= now
}

/** The figures, unless they are known to belong to somebody else than the account does now. */
export function forAccount(
  limits: UsageLimits | null,
  orgId: string | null | undefined,
): UsageLimits | null {
  return limits?.orgId && orgId && limits.orgId !== orgId ? null : limits
}

/** Stored figures outlive their windows, and of the models only the fullest one says something. */
export function toMeters(limits: UsageLimits | null, now = Date.now()): Meter[] {
  const open = limits?.windows.filter(window => !expired(window, now)) ?? []
  const model = open
    .filter(({ key }) => key === 'model')
    .reduce<UsageWindow | null>(
      (fullest, window) =>
        fullest && fullest.utilization >= window.utilization ? fullest : window,
      null,
    )
  return [...open.filter(({ key }) => key !== 'model'), ...(model ? [model] : [])].map(toMeter)
}

function toMeter(window: UsageWindow): Meter {
  const utilization = Math.round(window.utilization)
  return {
    id: window.key === 'model' ? `model:${window.name}` : window.key,
    label: shortLabel(window),
    longLabel: windowLabel(window),
    percent: clampPercent(utilization),
    utilization,
    level: levelOf(utilization),
    resetsAt: window.resetsAt,
  }
}
