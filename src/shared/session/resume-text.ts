import { fmtClock } from '../accounts/usage'
import { t } from '../i18n'
import type { CardData } from './card'
import { isFarOff } from './card-rules'

/** A sentence that says when the session goes on by itself, and what that takes. */
export function resumeText(
  { limitResumeAt }: CardData,
  sentence: (clock: string) => string,
): string {
  const text = sentence(fmtClock(limitResumeAt ?? ''))
  return limitResumeAt && isFarOff(limitResumeAt, Date.now()) ? text + t.time.ifAwake : text
}
