import './side-rows.css'
import { t } from '../../../shared/i18n'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { isLater } from '../../../shared/session/team-call'
import { takeSpawnFlags } from '../../../shared/team/head-flags'
import { Markdown } from '../../markdown/Markdown'
import { openKey, useRowState } from '../../row-memory/row-memory'
import { FoldSign } from './Fold'
import { useOpenPeer, usePeerLabel } from './peers'

type TeamItem = ChatItemOf<'team'>

/** What the session did with the `vantrel` command, as one sentence that opens. */
export function TeamRow({ item }: { item: TeamItem }) {
  const [open, setOpen] = useRowState(openKey(item.id), false)
  const { before, target, after } = sentenceOf(item)
  // A new member is named by its heading, which another session may have too.
  const short = item.verb === 'spawn' ? null : target
  const peer = usePeerLabel(short ?? '')
  const phase = phaseOf(item)
  const text = [item.question, item.detail].filter(Boolean).join('\n\n')
  return (
    <div
      className={phase === 'failed' ? 'side-row tone-error' : 'side-row'}
      data-chat="team"
      data-team-phase={phase}
    >
      <p className="side-head">
        <button
          type="button"
          className="fold-sign"
          aria-expanded={open}
          // By itself: read from the sentence, it would be named by the link in it.
          aria-label={`${before}${(short && peer) ?? target ?? ''}${after}`}
          onClick={() => setOpen(!open)}
        >
          <FoldSign open={open} />
        </button>
        <span>
          🔎 {before}
          {short === null ? <b>{target}</b> : <Peer short={short} />}
          {after}
        </span>
      </p>
      {open && text !== '' && <div className="side-text">{text}</div>}
    </div>
  )
}

function phaseOf({ done, isError, detail, verb, question }: TeamItem) {
  if (!done) return 'running'
  if (isError) return 'failed'
  const waits = verb === 'spawn' && takeSpawnFlags(question ?? '').after.length > 0
  return waits || isLater(detail) ? 'later' : 'done'
}

/** The session that it is about stands between the two halves. */
function sentenceOf(item: TeamItem) {
  const { verb, target } = item
  const phase = phaseOf(item)
  const whole = (before: string) => ({ before, target: null, after: '' })
  if (verb === 'report') return whole(t.chat.team.report(phase))
  if (verb === 'sessions' || target === null) return whole(t.chat.team.sessions(phase))
  return { ...t.chat.team[verb](phase), target }
}

function Peer({ short }: { short: string }) {
  const label = usePeerLabel(short)
  const open = useOpenPeer()
  if (label === null) return <span className="mono">{short}</span>
  return (
    <button
      type="button"
      className="link"
      data-team-peer={short}
      aria-label={t.chat.team.open(label)}
      onClick={() => open(short)}
    >
      {label}
    </button>
  )
}

/** What reached the session from its team, or from the application. */
export function TeamLetterRow({ item: { letter } }: { item: ChatItemOf<'team-letter'> }) {
  const { from, fromTitle, role, text } = letter
  const { before, after } = t.chat.team.letterFrom(role)
  const known = usePeerLabel(from) !== null
  const open = useOpenPeer()
  return (
    <div className="letter" data-chat="team-letter" data-team-role={role}>
      <p className="caption muted" data-find-skip="">
        👥 {before}
        {known ? (
          <button
            type="button"
            className="link"
            data-team-from={from}
            aria-label={t.chat.team.open(fromTitle)}
            onClick={() => open(from)}
          >
            {fromTitle}
          </button>
        ) : (
          fromTitle
        )}
        {after}
      </p>
      <Markdown text={text} refs />
    </div>
  )
}
