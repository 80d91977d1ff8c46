import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { isLive } from '../../shared/session/card-rules'
import { type LedgerRow, type LedgerState, ledgerStateText } from '../../shared/team/ledger'

/** The assignments of a manager, by where its team is drawn. */
interface TeamTree {
  /** By the member's session id: what it works on now. */
  current: Map<string, LedgerRow>
  /** Those that wait for a session. */
  waiting: LedgerRow[]
  done: LedgerRow[]
}

const WAITING: LedgerState[] = ['waiting', 'waitingSlot', 'starting']
// A reported one isn't: its pull request still waits for a person. Nor is one that was cut off.
const FINISHED: LedgerState[] = ['merged', 'closed', 'stopped', 'specDropped']

const DONE_ORDER: LedgerState[] = [
  'merged',
  'closed',
  'reported',
  'cutOff',
  'stopped',
  'specDropped',
]

/** `rows`: those in progress first, each part newest first. `memberIds`: the members on the screen. */
export function toTeamTree(rows: LedgerRow[], memberIds: string[]): TeamTree {
  const tree: TeamTree = { current: new Map(), waiting: [], done: [] }
  for (const row of rows) {
    const { memberId, state } = row
    const here = memberId !== '' && memberIds.includes(memberId)
    if (!here && WAITING.includes(state)) tree.waiting.push(row)
    else if (here && !FINISHED.includes(state) && !tree.current.has(memberId)) {
      tree.current.set(memberId, row)
    } else tree.done.push(row)
  }
  return tree
}

/** How far a member is. Null for one that stopped in the middle of its work: its card says so. */
export function memberLine({ pr, ci, ai, state }: LedgerRow, card: CardData): string | null {
  const works = card.carrying || card.routing || isLive(card)
  const word = t.prompt.team.ledger.state[state]
  if (pr === null) return state === 'working' && !works ? null : word
  return [state === 'cutOff' && word, t.overview.team.tree.pr(pr), ci, ai]
    .filter(Boolean)
    .join(' · ')
}

export function waitingSlip({ memberTitle, assignment, state, waitingOn }: LedgerRow): string {
  const texts = t.overview.team.tree
  const title = memberTitle || assignment
  if (state === 'starting') return texts.starting(title)
  if (state === 'waitingSlot') return texts.waitingSlot(title)
  const deps = waitingOn.length > 0 ? t.prompt.team.ledger.depList(waitingOn) : null
  return texts.waiting(title, deps)
}

/** The parts always add up: a member on its way out leaves a row that isn't finished. */
export function doneSummary(rows: LedgerRow[]): string {
  const counts = new Map<LedgerState, number>(DONE_ORDER.map(state => [state, 0]))
  for (const { state } of rows) counts.set(state, (counts.get(state) ?? 0) + 1)
  const parts = [...counts]
    .filter(([, count]) => count > 0)
    .map(([state, count]) => `${t.prompt.team.ledger.state[state]} ${count}`)
  return t.overview.team.tree.done(rows.length, parts.join(' · '))
}

export function doneLine(row: LedgerRow): string {
  const { pr, memberTitle, assignment } = row
  const what = [memberTitle, assignment].filter(Boolean).join(': ')
  return [ledgerStateText(row), pr !== null && t.overview.team.tree.pr(pr), what]
    .filter(Boolean)
    .join(' · ')
}
