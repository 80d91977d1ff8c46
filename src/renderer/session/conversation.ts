import { useState } from 'react'
import { GrowingList } from '../../shared/growing-list'
import { toActivity } from '../../shared/session/activity'
import type { ChatItem } from '../../shared/session/chat-item'
import type { RecordedEvent, SessionEvent } from '../../shared/session/events'
import type { Activity } from '../../shared/session/snapshot'
import { Transcript } from '../../shared/session/transcript'
import { useStore } from '../store/use-store'

export interface Conversation {
  /** A new list after every change; a row that didn't change is the same object in it. */
  items: GrowingList<ChatItem>
  /** What the events tell of the running turn. */
  activity: Activity | null
}

/**
 * Reads a list that grows at its end. What was read stays read, so that one more event in a
 * conversation of 100,000 costs no more than in a new one.
 */
export class ConversationReader {
  #read = GrowingList.of<RecordedEvent>()
  #events: SessionEvent[] = []
  #transcript = new Transcript()
  #conversation: Conversation = { items: GrowingList.of(), activity: null }

  read(recorded: GrowingList<RecordedEvent>): Conversation {
    if (recorded === this.#read) return this.#conversation
    if (!continues(this.#read, recorded)) {
      this.#read = GrowingList.of()
      this.#events = []
      this.#transcript = new Transcript()
    }
    const added = recorded.slice(this.#read.length).map(({ event }) => event)
    for (const event of added) this.#add(event)
    this.#read = recorded
    this.#conversation = { items: this.#transcript.list, activity: toActivity(this.#events) }
    return this.#conversation
  }

  #add(event: SessionEvent): void {
    try {
      this.#transcript.add([event])
      this.#events.push(event)
    } catch (error) {
      // Logs of other versions hold surprises; one of them must not cost the conversation.
      console.warn(`An event of kind ${event.kind} is left out`, error)
    }
  }
}

/** Lists only grow at their end, or are another history altogether: the ends tell which. */
function continues(before: GrowingList<RecordedEvent>, now: GrowingList<RecordedEvent>): boolean {
  return before.at(0) === now.at(0) && before.at(-1) === now.at(before.length - 1)
}

const NO_EVENTS = GrowingList.of<RecordedEvent>()

/** The conversation of a tracked session. Its last lines alone would only flash up before the rest. */
export function useConversation(id: string): Conversation {
  const events = useStore(state => {
    const view = state.sessions[id]
    return view?.whole ? view.events : NO_EVENTS
  })
  const [reader] = useState(() => new ConversationReader())
  return reader.read(events)
}
