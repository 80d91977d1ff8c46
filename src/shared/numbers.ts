/** A token count that lines up with others: "98.3k", "1.2M". */
export function fmtTokens(n: number): string {
  const size = Math.abs(n)
  // From here on the next unit: it would read "1000.0k".
  if (size >= 999_950) return `${(n / 1_000_000).toFixed(1)}M`
  return size >= 1000 ? `${(n / 1000).toFixed(1)}k` : String(n)
}

/** For the parts of a time that stand behind another: "05". */
export function twoDigits(n: number): string {
  return String(n).padStart(2, '0')
}

/** "2026-11-23 17:42" in this Mac's time. */
export function fmtMinute(date: Date): string {
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join('-')
  return `${day} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

/** Always with commas, whatever the user's locale. */
export function groupDigits(n: number): string {
  return String(n).replace(/\B(?=(?:\d{3})+$)/g, ',')
}
