/** Something not done yet. A square, since round marks are states of a process. */
export function PendingMark({ on = false }: { on?: boolean }) {
  return (
    <svg
      className="pending-mark"
      width="12"
      height="12"
      viewBox="0 0 16 16"
      fill={on ? 'currentColor' : 'none'}
      stroke="currentColor"
      strokeWidth="1.6"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <rect x="2.5" y="2.5" width="11" height="11" rx="2.5" />
      {on && <path d="m5 8.25 2 2L11 6" stroke="var(--ground)" />}
    </svg>
  )
}
