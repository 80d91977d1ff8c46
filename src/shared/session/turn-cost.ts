import { t } from '../i18n'

/** The line that closes a turn: how long it took, and what it cost when that is known. */
export function turnCost(durationMs: number, totalCostUsd: number | null): string {
  const seconds = Math.round(durationMs / 1000)
  const time =
    seconds < 60
      ? t.time.sec(seconds)
      : t.time.minSec(Math.floor(seconds / 60), String(seconds % 60).padStart(2, '0'))
  return totalCostUsd === null ? time : `${time} · $${totalCostUsd.toFixed(2)}`
}
