import './your-turn.css'
import { useEffect, useState } from 'react'
import type { GrowingList } from '../../shared/growing-list'
import { t } from '../../shared/i18n'
import { toPlainText } from '../../shared/plain-text'
import type { CardData } from '../../shared/session/card'
import { isAsked } from '../../shared/session/card-rules'
import type { ChatItem } from '../../shared/session/chat-item'
import type { ChatLook } from '../chat/chat-pane-props'
import { pinnedRows } from '../chat/conversation-facts'
import { readAt } from '../chat/reading-place'
import { focusQuestion } from '../chat/rows/focus-question'
import { Mark } from '../icons/Mark'
import { letGo } from '../keys/hands-free'
import { Halo } from '../motion/marks'
import { useSessionView } from './use-focused'
import type { SessionPage } from './use-session-page'

interface YourTurnProps {
  card: CardData
  page: SessionPage
  look?: ChatLook
}

/**
 * Names what waits for an answer as long as its card is out of sight, and leads there. Give it the
 * session's id as `key`.
 */
export function YourTurn({ card, page, look }: YourTurnProps) {
  const { items, controls } = page
  const inChat = controls.tab === 'chat'
  const memory = useSessionView(card.sessionId, view => view.rowMemory)
  const open = isAsked(card) ? openCards(items) : []
  const unseen = useUnseenRows(inChat ? open.map(({ item }) => item.id) : [])
  const isHidden = ({ item }: OpenCard) => !inChat || unseen.has(item.id)
  // Whoever has been led to one is led to the next one from there.
  const seen = open.findLastIndex(card => !isHidden(card))
  const hidden = open.slice(seen + 1).find(isHidden) ?? open.find(isHidden)
  if (!hidden) return null
  const { at, item } = hidden
  const lead = () => {
    letGo()
    readAt(memory, at, items.length)
    controls.selectTab('chat')
    // In another tab there is none yet.
    requestAnimationFrame(() => {
      const row = document.querySelector(rowOf(item.id))
      if (row) focusQuestion(row)
    })
  }
  return (
    <button
      type="button"
      className={look ? `your-turn ${look}` : 'your-turn'}
      data-your-turn={item.kind}
      onClick={lead}
    >
      {look ? <Mark kind="you" /> : <Halo />}
      <b className="clip">
        {!look && `${t.focus.waitingYou}: `}
        {nameOf(item)}
      </b>
      <u>{inChat ? t.focus.showAsked : t.focus.answerInChat}</u>
    </button>
  )
}

interface OpenCard {
  /** Its place in the conversation. */
  at: number
  item: ChatItem
}

/** First what holds the session up, then the mails. One that is written anew below waits there. */
function openCards(items: GrowingList<ChatItem>): OpenCard[] {
  const open = pinnedRows(items).map(at => ({ at, item: items.at(at)! }))
  const asked = open.filter(({ item }) => item.kind !== 'mailSend')
  const mails = open.filter(({ item }) => item.kind === 'mailSend' && item.newer !== 'waits')
  return [...asked, ...mails]
}

function nameOf(item: ChatItem): string {
  const mail = t.mail.send.card
  switch (item.kind) {
    case 'question':
      return toPlainText(item.questions[0]?.question ?? '')
    case 'permission':
      return item.summary
    case 'mailSend':
      return item.subject === '' ? mail.title : mail.titleOf(item.subject)
    default:
      return ''
  }
}

const rowOf = (id: string) => `[data-vrow="${CSS.escape(id)}"]`

/** So much of a card has to be seen: less of it lies where the text fades. */
const SEEN_PX = 24

const NONE: ReadonlySet<string> = new Set()

/** Which of the conversation's rows are out of sight. None, until the page knows better. */
function useUnseenRows(ids: string[]): ReadonlySet<string> {
  const key = ids.join(' ')
  const [unseen, setUnseen] = useState(NONE)
  useEffect(() => {
    const root = document.querySelector('[data-pane="chat"] > .chat-pane')
    if (!root || key === '') {
      setUnseen(NONE)
      return
    }
    const follow = (entries: IntersectionObserverEntry[]) =>
      setUnseen(before => {
        const now = new Set(before)
        for (const { target, isIntersecting } of entries) {
          const id = target.getAttribute('data-vrow') ?? ''
          if (isIntersecting) now.delete(id)
          else now.add(id)
        }
        return now
      })
    const observer = new IntersectionObserver(follow, { root, rootMargin: `-${SEEN_PX}px 0px` })
    for (const id of key.split(' ')) {
      const row = root.querySelector(rowOf(id))
      if (row) observer.observe(row)
    }
    return () => observer.disconnect()
  }, [key])
  return unseen
}
