import { t } from '../../shared/i18n'

/** How long ago something happened, in one short word. */
export function ago(since: number | null, now: number): string | null {
  if (since === null) return null
  const minutes = Math.max(0, Math.round((now - since) / 60_000))
  const { min, hour, day } = t.workBoard.ago
  if (minutes < 60) return min(minutes)
  return minutes < 1440 ? hour(Math.round(minutes / 60)) : day(Math.round(minutes / 1440))
}
