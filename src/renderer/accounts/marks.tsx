import './marks.css'
import { monogramOf } from '../../shared/accounts/labels'

/** Stands for an account: a square, as round marks are states, and of one colour for all. */
export function Monogram({ label, size = 'md' }: { label: string; size?: 'md' | 'sm' }) {
  return (
    <span className={`monogram monogram-${size}`} data-account="monogram" aria-hidden="true">
      {monogramOf(label)}
    </span>
  )
}

/** Keeps the place of something that is still being read. */
export function Skeleton({ width, className = '' }: { width?: string; className?: string }) {
  return <span className={`skeleton ${className}`} style={{ width }} aria-hidden="true" />
}
