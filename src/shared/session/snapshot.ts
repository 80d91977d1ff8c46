import type {
  BackgroundTask,
  EventOf,
  MailDraftCard,
  MailSendResult,
  SessionEvent,
  TaskOutcome,
  TeamLetter,
} from './events'

/** Why a turn ended because of the world outside. */
export type StopReason =
  /** `resetsAt` is as `claude` gave it. */
  | { kind: 'rate_limit'; resetsAt: number | null }
  /** `lasts`: the same would fail again. */
  | { kind: 'api_error'; lasts?: true }
  /** The person has to do something first, as `claude` says in these words. `login`: to log in. */
  | { kind: 'refused'; words: string; login?: true }
  | { kind: 'exited' }

/** The current stop reason with the material that the next one is read from. */
export type StopWatch = {
  reason: StopReason | null
  /** The reset time of the last refusal in this turn. */
  rejectedAt: number | null
  /** What the assistant said last, as long as nothing came after it. */
  said: Pick<EventOf<'assistant_text'>, 'text' | 'error'> | null
  /** The reason that stood when this turn started. */
  before: StopReason | null
}

export type SpecPhase = 'none' | 'asked' | 'talking' | 'sheet' | 'stale' | 'closed'

/** What a session is doing now. */
export type Activity =
  | { kind: 'thinking' }
  | { kind: 'tool'; label: string }
  | { kind: 'rate_limited'; resetsAt: number }
  | { kind: 'compacting' }
  /** `burning`: a sub-agent is among the tasks, so tokens are being spent. */
  | { kind: 'background'; label: string; burning: boolean }
  | {
      kind: 'setup'
      progress: { index: number; total: number; target: string; line?: string | null } | null
    }
  | { kind: 'routing' }
  | { kind: 'starting' }

/** Material of card summaries and spec pages. */
export type SnapshotEntry =
  | { kind: 'user_prompt'; text: string; timestamp: null; claudeSessionId: string | null }
  | { kind: 'assistant_text'; text: string }
  | { kind: 'tool_use'; name: string; inputJson: string }

export type RunningTask = { task: BackgroundTask; backgrounded: boolean }

export type SettledTask = {
  task: BackgroundTask
  outcome: TaskOutcome
  summary: string
  outputFile: string
  /** The number of the event with what it printed, which is too long to be kept at hand. */
  outputSeq: number | null
  durationMs: number | null
}

export type MailSendEntry = MailDraftCard & {
  /** Null while the card waits for the user. */
  settled: MailSendResult | null
  settledAt: string | null
  /** A send broke off without a clear answer. */
  uncertain: boolean
}

/** All that is kept at hand of a session's events; rebuilt from the log, never stored. */
export type SessionSnapshot = {
  claudeSessionId: string | null
  request: string | null
  firstRequest: string | null
  specPhase: SpecPhase
  specSheetFile: string | null
  /** Null while no spec page is being written; true once an instruction came in the meantime. */
  specDrift: boolean | null
  entries: SnapshotEntry[]
  /** The assistant texts of the turn in progress. */
  turnTexts: string[]
  lastTurnText: string
  lastAssistantText: string
  /** As `lastAssistantText`, but neither what only the application asked for nor why a turn failed. */
  lastReplyToHuman: string
  /** Why the last turn failed, as `claude` said it; empty when it didn't. */
  lastFailure: string
  /** What Vantrel has said of the work since; empty for nothing. */
  news: string
  /** The running turn answers what the application told `claude` by itself. */
  unaskedTurn: boolean
  activity: string | null
  tail: SessionEvent[]
  backgroundTasks: BackgroundTask[]
  parallel: { running: RunningTask[]; settled: SettledTask[] }
  stop: StopWatch
  /** Finished "!" commands that the next instruction takes along. */
  shellBlocks: string[]
  teamInbox: TeamLetter[]
  mailSends: MailSendEntry[]
  /** Results that `claude` was told, until the end of a turn says that it took them up. */
  mailsTold: MailSendEntry[]
}
