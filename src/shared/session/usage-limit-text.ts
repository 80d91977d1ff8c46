// A reached usage limit is reported as a sentence: "You've hit your session limit · resets 10:10pm".
// Earlier versions don't say which limit.

const LIMIT_START = 'hit your '

const RESET_CLAUSE =
  /resets\s+(?:([a-z]{3})\s+(\d{1,2}),?\s+at\s+)?(\d{1,2})(?::(\d{2}))?\s*(am|pm)(?:\s*\(([^)]+)\))?/i

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/** A time of day this short ago is read as just passed, not as tomorrow's. */
const JUST_PASSED_MS = 3_600_000
const DATE_PASSED_MS = 12 * 3_600_000

export function isLimitText(text: string): boolean {
  return text.split('\n').some(line => {
    const start = line.indexOf(LIMIT_START)
    return start >= 0 && line.includes(' limit', start + LIMIT_START.length - 1)
  })
}

/**
 * When the limit resets, in milliseconds; null when the text doesn't say or means another time zone
 * than this machine's `zone`.
 */
export function limitResetAt(
  text: string,
  now: number,
  zone = Intl.DateTimeFormat().resolvedOptions().timeZone,
): number | null {
  const clause = isLimitText(text) ? RESET_CLAUSE.exec(text) : null
  if (!clause) return null
  const [, monthName, day, hour, minute = '0', half, namedZone] = clause
  if (namedZone !== undefined && namedZone !== zone) return null
  if (Number(hour) < 1 || Number(hour) > 12 || Number(minute) > 59) return null
  const hours = (Number(hour) % 12) + (half?.toLowerCase() === 'pm' ? 12 : 0)

  const at = new Date(now)
  if (monthName === undefined) {
    at.setHours(hours, Number(minute), 0, 0)
    if (at.getTime() < now - JUST_PASSED_MS) at.setDate(at.getDate() + 1)
    return at.getTime()
  }
  const month = MONTHS.indexOf(monthName.toLowerCase())
  if (month < 0) return null
  const inYear = (year: number) =>
    new Date(year, month, Number(day), hours, Number(minute)).getTime()
  const thisYear = inYear(at.getFullYear())
  return thisYear < now - DATE_PASSED_MS ? inYear(at.getFullYear() + 1) : thisYear
}
