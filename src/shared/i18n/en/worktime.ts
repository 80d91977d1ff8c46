import type { Dictionary } from '../ja'

export const worktime: Dictionary['worktime'] = {
  title: 'Work hours',
  open: 'Work hours',
  close: 'Close work hours',
  lead: minutes =>
    `Time the AI spent using tokens, per GitHub owner, with overlaps counted once. Gaps under ${minutes} minutes are joined`,
  prevMonth: 'Previous month',
  nextMonth: 'Next month',
  month: (year, month) =>
    new Date(year, month - 1, 1).toLocaleDateString('en-US', { month: 'long', year: 'numeric' }),
  ownerAria: 'Owner',
  monthTotal: 'Month total',
  loading: 'Loading',
  empty: 'No work in this month',
  noData: 'No work recorded yet',
  copy: 'Copy as table',
  copied: 'Copied',
  copyFailed: 'Could not copy',
  header: ['Date', 'Start', 'End', 'Total'],
  range: (from, to) => `${from}–${to}`,
  total: 'Total',
  dayAria: (date, from, to, total) => `${date} ${from}–${to} total ${total}`,
}
