import type { AccountView } from '../../shared/accounts/accounts'
import type { BriefView } from '../../shared/brief'
import type { Carryout, CommitRow } from '../../shared/changes'
import type { DiffFile } from '../../shared/git/diff'
import { GrowingList } from '../../shared/growing-list'
import type { Room, RoomMemory } from '../../shared/rooms/rooms'
import type { CardData, PendingNote } from '../../shared/session/card'
import type { RecordedEvent } from '../../shared/session/events'
import type { ComposerCommand } from '../../shared/session/slash-commands'
import type { SubSessionView } from '../../shared/session/sub-session'
import type { ClamshellStatus } from '../../shared/shell/clamshell'
import type { SetupStatus } from '../../shared/shell/setup-status'
import type { UpdateStatus } from '../../shared/shell/update'
import type { Drawer } from './drawers'
import type { RepoSettings } from './repo-settings'
import { noRooms } from './rooms'
import { noScreen, type SessionScreen } from './session-screen'

/** Everything the window knows. It is never changed in place: whatever is new is a new object. */
export interface AppState {
  /** The most recently active first, as the main process sends them. Null until the first list. */
  cards: CardData[] | null
  /** The session on the screen; null for the list. Ask `shownCard` for what is really drawn. */
  focusedId: string | null
  /**
   * The session last opened: the one on the screen, or the one the user comes from. With another one
   * on the screen, that is only looked at in passing.
   */
  openedId: string | null
  /** The new layout is on. Fixed as long as the page lives. */
  nextUi: boolean
  /** The room of the new layout that is on the screen. */
  room: Room
  roomMemory: RoomMemory
  /** What is chosen on the screen of the session. */
  screen: SessionScreen
  /** The label of the chosen repository tab; empty for all. */
  repo: string
  /** The user's own order of the repository tabs; null until read, and none can be moved before. */
  repoTabOrder: string[] | null
  /** The group whose folder is open in the list. */
  openFolder: string | null
  /** The new-session dialog is open. */
  picking: boolean
  cheatsheet: boolean
  /** The one drawer at the right that belongs to no session. */
  drawer: Drawer | null
  /** Of the repository that the settings last turned to. */
  repoSettings: RepoSettings | null
  settingsRevision: number
  /** One entry for each tracked session: only these hold a conversation. */
  sessions: Readonly<Record<string, SessionView>>
  /** What is left of views that were dropped for space while their card stays. */
  viewMemos: Readonly<Record<string, ViewMemo>>
  updateStatus: UpdateStatus | null
  clamshell: ClamshellStatus | null
  setup: SetupStatus | null
  accounts: AccountView[]
  loggingIn: string | null
  /** Null until they are known. From the first pushed ones on, an answer is old. */
  accountsFrom: 'answer' | 'push' | null
}

/** All the window holds of one tracked session. */
export interface SessionView {
  events: GrowingList<RecordedEvent>
  /** The recorded events are among them. Before that they begin in the middle of something. */
  whole: boolean
  /** Why the recorded events couldn't be read: an empty conversation would look like a lost one. */
  unreadable: string | null
  /** Held instructions with their full text; null until read. */
  pending: PendingNote[] | null
  /** Uncommitted changes; null until read. */
  diff: DiffFile[] | null
  diffError: string | null
  diffNotice: string | null
  carryout: CarryoutView
  commits: CommitsView
  /** By sha. */
  commitDiffs: Readonly<Record<string, CommitDiffView>>
  /** Null: the one that the carry-out suggests. */
  station: Station | null
  /** The one commit whose diff is unfolded. */
  commitOpen: string | null
  commands: ComposerCommand[]
  sub: SubBranch | null
  subOpen: boolean
  /** By the question's request id. */
  briefs: Readonly<Record<string, BriefView>>
  briefOpen: string | null
  /** What its rows remember, written in place: an answer half written outlives the pane. */
  rowMemory: Map<string, unknown>
}

export type Station = 'local' | 'unpushed' | 'commits' | 'pr'

export type CarryoutView =
  | { kind: 'loading' }
  | { kind: 'ready'; carryout: Carryout }
  /** The session has no worktree. */
  | { kind: 'absent' }
  | { kind: 'failed'; message: string }

export type CommitsView =
  | { kind: 'loading' }
  | { kind: 'ready'; commits: CommitRow[] | null; notice: string | null }
  | { kind: 'failed'; message: string }

export type CommitDiffView =
  { kind: 'loading' } | { kind: 'ready'; files: DiffFile[] } | { kind: 'failed'; message: string }

/** `unread` counts what came while the branch wasn't in front of the user. */
export interface SubBranch extends SubSessionView {
  unread: number
}

/** The user's place in a session; whatever can be read again isn't kept. */
export type ViewMemo = Pick<
  SessionView,
  'station' | 'commitOpen' | 'commitDiffs' | 'briefs' | 'briefOpen' | 'rowMemory'
>

export const initialState: AppState = {
  cards: null,
  focusedId: null,
  openedId: null,
  nextUi: false,
  ...noRooms,
  screen: noScreen,
  repo: '',
  repoTabOrder: null,
  openFolder: null,
  picking: false,
  cheatsheet: false,
  drawer: null,
  repoSettings: null,
  settingsRevision: 0,
  sessions: {},
  viewMemos: {},
  updateStatus: null,
  clamshell: null,
  setup: null,
  accounts: [],
  loggingIn: null,
  accountsFrom: null,
}

export const emptySession: SessionView = {
  events: GrowingList.of(),
  whole: false,
  unreadable: null,
  pending: null,
  diff: null,
  diffError: null,
  diffNotice: null,
  carryout: { kind: 'loading' },
  commits: { kind: 'loading' },
  commitDiffs: {},
  station: null,
  commitOpen: null,
  commands: [],
  sub: null,
  subOpen: false,
  briefs: {},
  briefOpen: null,
  rowMemory: new Map(),
}

/** The one way to write into a session's view: a session that isn't tracked gets none by it. */
export function updateSession(
  state: AppState,
  id: string,
  change: (view: SessionView) => Partial<SessionView>,
): AppState {
  const view = state.sessions[id]
  if (!view) return state
  const changed = change(view)
  const same = Object.entries(changed).every(
    ([key, value]) => view[key as keyof SessionView] === value,
  )
  return same ? state : { ...state, sessions: { ...state.sessions, [id]: { ...view, ...changed } } }
}
