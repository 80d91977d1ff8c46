import { t } from '../../../shared/i18n'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { instructionsHeadline } from '../../../shared/session/instructions-headline'
import { isLater } from '../../../shared/session/team-call'
import { Markdown } from '../../markdown/Markdown'
import { FoldedRow } from './FoldedRow'

// What a session did with the `vantrel` command, and what reached it from elsewhere.

export function TeamRow({ item }: { item: ChatItemOf<'team'> }) {
  const text = [item.question, item.detail].filter(Boolean).join('\n\n')
  return <FoldedRow id={item.id} chat="team" label={teamSentence(item)} text={text} />
}

function teamSentence(item: ChatItemOf<'team'>): string {
  const { verb, target, done, isError, detail } = item
  const phase = !done ? 'running' : isError ? 'failed' : isLater(detail) ? 'later' : 'done'
  if (verb === 'report') return t.chat.team.report(phase)
  if (verb === 'sessions' || target === null) return t.chat.team.sessions(phase)
  const { before, after } = t.chat.team[verb](phase)
  return `${before}${target}${after}`
}

export function TeamLetterRow({ item: { letter } }: { item: ChatItemOf<'team-letter'> }) {
  const { before, after } = t.chat.team.letterFrom(letter.role)
  return (
    <div className="letter" data-chat="team-letter">
      <p className="caption muted" data-find-skip="">
        {before}
        {letter.fromTitle}
        {after}
      </p>
      <Markdown text={letter.text} refs />
    </div>
  )
}

export function PremiseRow({ item }: { item: ChatItemOf<'premise'> }) {
  const label = t.chat.premise[item.status]
  return <FoldedRow id={item.id} chat="premise" label={label} text={item.text} />
}

export function InstructionsRow({ item: { id, change } }: { item: ChatItemOf<'instructions'> }) {
  const text = 'text' in change ? change.text : 'message' in change ? change.message : ''
  const label = instructionsHeadline(change) ?? ''
  return <FoldedRow id={id} chat="instructions" label={label} text={text} />
}

export function MailSendRow({ item }: { item: ChatItemOf<'mailSend'> }) {
  const { card } = t.mail.send
  const lines = [
    [card.account, item.account],
    [card.to, item.to],
    [card.cc, item.cc],
    [card.bcc, item.bcc],
    [card.attachments, item.attachments.join('、')],
  ].filter(([, value]) => value !== '')
  const text = [...lines.map(line => line.join(': ')), '', item.body].join('\n')
  const state = item.status === 'open' ? card.subject : card.done[item.status]
  const label = `${state}: ${item.subject}`
  return <FoldedRow id={item.id} chat="mail-send" label={label} text={text} />
}
