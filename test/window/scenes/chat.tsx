import '../../../src/renderer/rooms/shell.css'
import { type ReactNode, useState } from 'react'
import { isNextUi } from '../../../src/renderer/appearance/appearance'
import { ChatPane, type RevealRequest } from '../../../src/renderer/chat/ChatPane'
import { WindowRoot } from '../../../src/renderer/WindowRoot'
import { GrowingList } from '../../../src/shared/growing-list'
import type { SessionEvent } from '../../../src/shared/session/events'
import { Transcript, toChatItems } from '../../../src/shared/session/transcript'
import { makeCard } from '../cards'
import { aside, longConversation, ordinary, permission, question, questions } from '../conversation'
import { LONG_ANSWER } from '../long-answer'
import type { Scene, Scenes } from '../scene'
import { mail, mailAgain, PEER, team } from '../side-conversation'

export const scenes: Scenes = {
  ordinary: conversation(ordinary),
  aside: conversation(aside),
  permission: conversation(permission),
  reading: conversation(LONG_ANSWER),
  question: conversation(question),
  questions: conversation(questions),
  team: conversation(team),
  mail: conversation(mail),
  'mail-again': conversation(mailAgain),
  search: {
    draw: () => <Conversation events={ordinary} reveal={{ text: 'tax', seq: 1 }} />,
  },
  long: {
    draw: () => (
      <WindowRoot>
        <Growing />
      </WindowRoot>
    ),
  },
}

/** In the layout that the page has. */
const look = isNextUi(document.documentElement) ? 'next' : undefined

function Place({ children }: { children: ReactNode }) {
  const padding = look ? undefined : '0 var(--gap-6)'
  return (
    <main className={look && 'page'} style={{ height: '100%', padding }}>
      {children}
    </main>
  )
}

function conversation(events: SessionEvent[]): Scene {
  return {
    answers: {
      listSessions: [makeCard({ sessionId: PEER, title: 'Search finds archived orders' })],
      answerMailSend: { ok: false, reason: 'This card is already settled' },
    },
    draw: () => <Conversation events={events} />,
  }
}

function Conversation({ events, reveal }: { events: SessionEvent[]; reveal?: RevealRequest }) {
  const [items] = useState(() => GrowingList.of(toChatItems(events)))
  return (
    <WindowRoot>
      <Place>
        <ChatPane
          look={look}
          items={items}
          working
          findable
          reveal={reveal}
          onRespondPermission={(id, decision) => window.quorl.respondPermission('s', id, decision)}
          onAnswerQuestions={(id, answers) => window.quorl.answerQuestions('s', id, answers)}
          onAnswerMailSend={(read, send) => window.quorl.answerMailSend('s', read, send)}
          onOpenRepoPage={() => {}}
          onOpenBrief={() => {}}
          questionBrief={{ requestId: 'q1', state: 'making' }}
        />
      </Place>
    </WindowRoot>
  )
}

declare global {
  interface Window {
    /** Of the scene "long": more events arrive in its conversation. */
    arrive(events: SessionEvent[]): void
    /** So many at once. */
    arriveMany(count: number): void
  }
}

const SHELLS = {
  output: (runId: string) => window.quorl.shellOutput('s', runId),
  stop: (runId: string) => window.quorl.stopShell('s', runId),
}

/** Grows from outside, as a conversation does. */
function Growing() {
  const [transcript] = useState(() => new Transcript())
  const [items, setItems] = useState(() => {
    transcript.add(longConversation(1000))
    return transcript.list
  })
  window.arrive = events => {
    transcript.add(events)
    setItems(transcript.list)
  }
  window.arriveMany = count => window.arrive(longConversation(count))
  return (
    <Place>
      <ChatPane
        look={look}
        items={items}
        working
        findable
        onRespondPermission={(id, decision) => window.quorl.respondPermission('s', id, decision)}
        onAnswerQuestions={(id, answers) => window.quorl.answerQuestions('s', id, answers)}
        loadToolResult={id => window.quorl.toolResult('s', id)}
        shells={SHELLS}
      />
    </Place>
  )
}
