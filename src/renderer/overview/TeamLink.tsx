import './team.css'
import type { LedgerRow } from '../../shared/team/ledger'
import { waitingSlip } from './team-tree'

/** An assignment without a session. There is nothing to open, so it isn't a card. */
export function WaitingSlip({ row }: { row: LedgerRow }) {
  const text = waitingSlip(row)
  return (
    <p className="team-slip clip" data-team-slip={row.state} title={text}>
      {text}
    </p>
  )
}

/**
 * The line from the manager to the `index`-th of `count` branches. It lies over that branch's cell of
 * the grid and takes none itself. What two cells share is drawn by the left one.
 */
export function TeamLink({ index, count }: { index: number; count: number }) {
  const row = Math.floor(index / 2)
  const left = index % 2 === 0
  const last = row === Math.floor((count - 1) / 2)
  const alone = left && last && count % 2 === 1
  const className = [
    'team-link',
    left ? 'left' : 'right',
    row === 0 && 'first',
    last && 'last',
    alone && 'alone',
  ]
  return (
    <div
      className={className.filter(Boolean).join(' ')}
      // With both ends named: an end left open would reach to the edge of the whole grid.
      style={{ gridArea: `${row + 2} / ${left ? 1 : 2} / ${row + 3} / ${left ? 2 : 3}` }}
      data-team-link=""
      aria-hidden="true"
    >
      {left && <i className="team-spine" />}
      {left && row === 0 && <i className="team-port" />}
      {left && !alone && <i className="team-node" />}
      <i className="team-branch" />
    </div>
  )
}
