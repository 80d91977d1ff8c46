import { t } from './i18n'

/** For ages counted in minutes, which may reach days. */
export function elapsedSince(min: number): string {
  if (min < 60) return t.time.minutes(min)
  if (min < 24 * 60) return t.time.hours(Math.floor(min / 60))
  return t.time.days(Math.floor(min / (24 * 60)))
}
