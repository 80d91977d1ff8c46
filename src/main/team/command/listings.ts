import { t } from '../../../shared/i18n'
import { shorten } from '../../../shared/long-text'
import type {
  EventKind,
  EventOf,
  RecordedEvent,
  SessionEvent,
} from '../../../shared/session/events'
import { shortId } from '../../../shared/session/heading'
import { type LedgerRow, ledgerText } from '../../../shared/team/ledger'
import type { WorktreeManager } from '../../git/worktree-manager'
import { headingOf, type SessionRuntime } from '../../session/runtime'

// What `vantrel sessions` and `vantrel show` write into the caller's conversation.

const REQUESTS = 3
const REQUEST_MAX = 400
const REPLIES = 5
const REPLY_MAX = 2000
const REPLY_HEAD_MAX = 60
const CHANGED_FILES_MAX = 30
const HIGH_PERCENT = 60

/** `rows`: the assignments of the caller's team. */
export function sessionList(others: SessionRuntime[], rows: LedgerRow[]): string {
  const { listEmpty, listHead } = t.prompt.team
  const list = others.length > 0 ? [listHead, ...others.map(listRow)] : [listEmpty]
  return [...list, ...(rows.length > 0 ? ['', ledgerText(rows)] : [])].join('\n')
}

function listRow(session: SessionRuntime): string {
  const { listRow, listOverlap, context } = t.prompt.team
  const { card, record } = session
  const percent = session.context?.percent ?? null
  const overlaps = card.overlap?.peers.length ?? 0
  const cells = [
    context(percent, percent !== null && percent > HIGH_PERCENT),
    ...(overlaps > 0 ? [listOverlap(overlaps)] : []),
  ]
  const state = t.overview.state[card.state]
  return listRow(shortId(record.id), state, headingOf(session), cells.join('  '))
}

interface ShownWork {
  worktrees: Pick<WorktreeManager, 'uncommittedFiles' | 'changedFiles' | 'sessionBranch'>
  /** Who approved the pull request of a team's member; null for others. */
  approvalsOf(session: SessionRuntime): Promise<string | null>
}

export async function sessionView(session: SessionRuntime, work: ShownWork): Promise<string> {
  const { showHead, showContext } = t.prompt.team
  const { card, record, context } = session
  const [said, done, approvals] = await Promise.all([
    conversationLines(session),
    workOf(session, work.worktrees),
    work.approvalsOf(session),
  ])
  return [
    showHead(shortId(record.id), headingOf(session), t.overview.state[card.state]),
    '',
    ...said,
    '',
    showContext(context?.percent ?? null, context?.totalTokens ?? 0, context?.maxTokens ?? 0),
    ...done.files,
    ...overlapLines(session),
    ...done.branch,
    ...(approvals === null ? [] : [approvals]),
  ].join('\n')
}

async function conversationLines(session: SessionRuntime): Promise<string[]> {
  const { showRequests, showReply, showNone, showReplies, showReplyRow } = t.prompt.team
  const events = await session.latestRecorded(isEnough)
  const requests = events
    .flatMap(({ event }) => (isRequest(event) ? `- ${shorten(event.text, REQUEST_MAX)}` : []))
    .slice(-REQUESTS)
  const replies = repliesOf(events).slice(-REPLIES).reverse()
  const rows = replies.map(({ seq, text }) => {
    const [head = ''] = text.trim().split('\n', 1)
    return showReplyRow(seq, text.length, shorten(head.trim(), REPLY_HEAD_MAX))
  })
  const [last] = replies
  return [
    ...[showRequests, ...(requests.length > 0 ? requests : [showNone])],
    ...['', showReply, last ? shorten(last.text, REPLY_MAX) : showNone],
    ...(last ? ['', showReplies(shortId(session.record.id)), ...rows] : []),
  ]
}

function isRequest(event: SessionEvent): event is EventOf<'user_echo'> {
  return event.kind === 'user_echo' && event.via !== 'host'
}

function isEnough(events: SessionEvent[]): boolean {
  if (events.filter(isRequest).length < REQUESTS) return false
  return repliesOf(events.map((event, seq) => ({ seq, event }))).length >= REPLIES
}

/** A turn can also be opened while one runs. */
const TURN_BOUNDS: EventKind[] = [
  ...(['user_echo', 'concierge_asked', 'team_message', 'handoff_told'] as const),
  ...(['context_rebuilt', 'result'] as const),
]

/** The last text of each turn, oldest first. */
function repliesOf(events: RecordedEvent[]): { seq: number; text: string }[] {
  const replies: { seq: number; text: string }[] = []
  let isNew = true
  for (const { seq, event } of events) {
    if (TURN_BOUNDS.includes(event.kind)) isNew = true
    if (event.kind !== 'assistant_text' || event.text.trim() === '') continue
    if (!isNew) replies.pop()
    replies.push({ seq, text: event.text })
    isNew = false
  }
  return replies
}

async function workOf({ record }: SessionRuntime, worktrees: ShownWork['worktrees']) {
  const { showUncommitted, showFiles, showFilesMore, showBranch } = t.prompt.team
  const { repoPath, worktreePath, name } = record
  // Git would answer for the main clone.
  if (worktreePath === null) return { files: [], branch: [] }
  const [uncommitted, changed, branch] = await Promise.all([
    worktrees.uncommittedFiles(worktreePath),
    worktrees.changedFiles(repoPath, worktreePath, record),
    worktrees.sessionBranch(worktreePath, name),
  ])
  const files = changed ?? []
  const more = files.length - CHANGED_FILES_MAX
  return {
    files: [
      ...(uncommitted === null ? [] : [showUncommitted(uncommitted)]),
      ...(files.length > 0 ? [showFiles] : []),
      ...files.slice(0, CHANGED_FILES_MAX).map(file => `- ${file}`),
      ...(more > 0 ? [showFilesMore(more)] : []),
    ],
    branch: [showBranch(branch)],
  }
}

function overlapLines({ card: { overlap } }: SessionRuntime): string[] {
  const { showOverlap, showOverlapRow, showOverlapBase } = t.prompt.team
  const { peers, base } = overlap ?? { peers: [], base: [] }
  return [
    ...(peers.length > 0 ? [showOverlap] : []),
    ...peers.map(({ heading, sessionId, files, conflict }) =>
      showOverlapRow(heading, shortId(sessionId), fileList(files), conflict),
    ),
    ...(base.length > 0 ? [showOverlapBase(fileList(base))] : []),
  ]
}

function fileList(files: string[]): string {
  const more = files.length - CHANGED_FILES_MAX
  const shown = files.slice(0, CHANGED_FILES_MAX).join(', ')
  return more > 0 ? `${shown} ${t.prompt.team.showFilesMore(more)}` : shown
}
