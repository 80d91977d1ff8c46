import { t } from '../../shared/i18n'
import { twoDigits } from '../../shared/numbers'
import type { Activity } from '../../shared/session/snapshot'
import { resetMillis } from '../../shared/session/stop-reason'

/** Says nothing at first: a number that flickers for a step that ends at once tells nobody anything. */
export function elapsedText(sec: number): string {
  if (sec < 3) return ''
  if (sec < 60) return t.time.sec(sec)
  const min = Math.floor(sec / 60)
  if (min < 60) return t.time.minSec(min, twoDigits(sec % 60))
  return t.time.hourMin(Math.floor(min / 60), twoDigits(min % 60))
}

/** When a usage limit lifts. */
export function resetTimeText(resetsAt: number): string {
  if (resetsAt <= 0) return ''
  const at = new Date(resetMillis(resetsAt))
  return t.time.resumesAt(at.getHours(), twoDigits(at.getMinutes()))
}

/** Alive but burning nothing: shown by blinking, not by flowing. */
export function ember(activity: Activity): boolean {
  return activity.kind === 'setup' || (activity.kind === 'background' && !activity.burning)
}
