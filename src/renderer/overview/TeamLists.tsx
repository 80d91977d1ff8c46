import './team.css'
import { type ReactNode, useState } from 'react'
import { t } from '../../shared/i18n'
import type { LedgerRow } from '../../shared/team/ledger'
import { type MemoView, memoLine } from '../../shared/team/memo'
import { doneLine, doneSummary } from './team-tree'

/** What the manager has promised. It closes these itself; here they are only read. */
export function TeamMemos({ memos }: { memos: MemoView[] }) {
  const [open, setOpen] = useState(true)
  if (memos.length === 0) return null
  return (
    <Fold
      name="memos"
      title={t.overview.team.tree.memos(memos.length)}
      open={open}
      onToggle={() => setOpen(!open)}
    >
      {memos.map(memo => (
        <li key={memo.no} className="team-memo" data-team-memo={memo.source}>
          {memoLine(memo)}
        </li>
      ))}
    </Fold>
  )
}

interface DoneAssignmentsProps {
  rows: LedgerRow[]
  onOpen(memberId: string): void
}

export function DoneAssignments({ rows, onOpen }: DoneAssignmentsProps) {
  const [open, setOpen] = useState(false)
  if (rows.length === 0) return null
  return (
    <Fold name="done" title={doneSummary(rows)} open={open} onToggle={() => setOpen(!open)}>
      {rows.map(row => (
        <li key={row.id}>
          <button
            type="button"
            className="menu-item"
            data-team-done="row"
            data-member-id={row.memberId}
            data-ledger-state={row.state}
            disabled={!row.openable}
            aria-label={row.openable ? t.overview.team.tree.open(row.memberTitle) : undefined}
            onClick={() => onOpen(row.memberId)}
          >
            <span className="clip">{doneLine(row)}</span>
          </button>
        </li>
      ))}
    </Fold>
  )
}

interface FoldProps {
  name: 'memos' | 'done'
  title: string
  open: boolean
  onToggle(): void
  children: ReactNode
}

function Fold({ name, title, open, onToggle, children }: FoldProps) {
  const handle = `data-team-${name}`
  return (
    <section className="team-fold" {...{ [handle]: '' }}>
      <button
        type="button"
        className="btn quiet"
        aria-expanded={open}
        onClick={onToggle}
        {...{ [handle]: 'toggle' }}
      >
        {open ? '▾' : '▸'} {title}
      </button>
      {open && <ul>{children}</ul>}
    </section>
  )
}
