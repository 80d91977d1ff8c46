import { GrowingList } from '../../shared/growing-list'
import type { PendingNote } from '../../shared/session/card'
import type { RecordedEvent } from '../../shared/session/events'
import type { ComposerCommand } from '../../shared/session/slash-commands'
import { noBriefs } from './briefs'
import { noChanges } from './changes-tab'
import { noHandoff } from './handoff'
import { noSub } from './sub-session'

interface ConversationView {
  events: GrowingList<RecordedEvent>
  /** The recorded events are among them. Before that they begin in the middle of something. */
  whole: boolean
  /** Why the recorded events couldn't be read: an empty conversation would look like a lost one. */
  unreadable: string | null
  /** Held instructions with their full text; null until read. */
  pending: PendingNote[] | null
  commands: ComposerCommand[]
  /** What its rows remember, written in place: an answer half written outlives the pane. */
  rowMemory: Map<string, unknown>
}

const noConversation: ConversationView = {
  events: GrowingList.of(),
  whole: false,
  unreadable: null,
  pending: null,
  commands: [],
  rowMemory: new Map(),
}

/** What the window holds of a session that it has just begun to track. */
export const emptySession = {
  ...noConversation,
  ...noChanges,
  ...noSub,
  ...noBriefs,
  ...noHandoff,
}

/** All the window holds of one tracked session. */
export type SessionView = typeof emptySession

/** The user's place in a session; whatever can be read again isn't kept. */
export type ViewMemo = Pick<
  SessionView,
  'station' | 'commitOpen' | 'commitDiffs' | 'briefs' | 'briefOpen' | 'rowMemory'
>
