import { randomUUID } from 'node:crypto'
import {
  type EventKind,
  type EventOf,
  isEmptyTurn,
  type SessionEvent,
} from '../../shared/session/events'
import { saysNothing } from '../../shared/session/silent-turn'
import { commandOf } from '../../shared/session/slash-commands'
import { userMessageLine } from '../../shared/session/stream-writer'

const OWN_IDS_KEPT = 200

const ANSWERS: EventKind[] = ['assistant_text', 'assistant_thinking', 'tool_use']

/** Neither the model nor anything that was written brings these about. */
const BESIDE_TURNS: EventKind[] = ['unknown', 'status', 'commands_changed', 'background_tasks']

/** An instruction that was written to the process. */
interface Written {
  uuid: string
  line: string
  /** What the conversation shows of it. */
  words: string | null
  isCommand: boolean
}

/** What a `claude` process was told, and what it has taken up of that. */
export class Told {
  /** Newest first. `claude` sends every instruction back, and may do so twice. */
  private ownIds: string[] = []
  private unread: Written[] = []
  /** This version tells which instruction it takes up. */
  private sendsBack = false
  private turn: 'none' | 'new' | 'answered' = 'none'
  /**
   * A resumed process may open with a turn in which nobody was told or says anything. So its first
   * events wait until it's clear whether they begin a real one. Null: it is.
   */
  private opening: SessionEvent[] | null
  /** What opens the process's next turn may still belong to a `/clear`. */
  private cleared = false

  constructor({ resumed }: { resumed: boolean }) {
    this.opening = resumed ? [] : null
  }

  /** The line to write. */
  add(text: string, words: string | null): string {
    const uuid = randomUUID()
    this.ownIds = [uuid, ...this.ownIds].slice(0, OWN_IDS_KEPT)
    const line = userMessageLine(text, uuid)
    this.unread.push({ uuid, line, words, isCommand: commandOf(text, []) !== null })
    return line
  }

  /** Oldest first. */
  get unheard(): string[] {
    return this.unread.flatMap(({ words }) => words || [])
  }

  /** For a process that takes the place of one that never spoke. */
  get unreadLines(): string[] {
    return this.unread.map(({ line }) => line)
  }

  /** Nothing that it was told is to be read or answered. */
  get isDone(): boolean {
    return this.unread.length === 0 && this.turn === 'none'
  }

  /** What the session learns from an event of the process, in this order. */
  follow(event: SessionEvent): SessionEvent[] {
    // Leaving plan mode can begin a conversation anew as well: that turn goes on.
    if (event.kind === 'conversation_reset' && this.turn !== 'answered') return this.clear(event)
    const { opening } = this
    const [init, ...beside] = opening ?? []
    if (this.cleared && !init && event.kind === 'result' && isEmptyTurn(event)) return []
    if (!opening || (!init && event.kind !== 'init')) return this.take(event)
    if (!init || BESIDE_TURNS.includes(event.kind)) {
      opening.push(event)
      return []
    }
    this.opening = null
    this.cleared = false
    if (!saysNothing(init, event)) return [...opening, event].flatMap(each => this.take(each))
    // It may as well be the end of a command that was written meanwhile: then it is told, and what
    // was written counts as unread.
    if (this.unread.some(({ isCommand }) => isCommand)) return [...opening, event]
    return [{ ...init, kind: 'introduced' }, ...beside]
  }

  /** The process has ended: what still waits was the beginning of a turn. */
  end(): SessionEvent[] {
    const waiting = this.cleared ? [] : (this.opening ?? [])
    this.opening = null
    return waiting
  }

  /** `/clear` is over with this. Not every version ends its turn, and some open another one. */
  private clear(reset: EventOf<'conversation_reset'>): SessionEvent[] {
    const waiting = (this.opening ?? []).flatMap(event => this.take(event))
    const before = this.unheard.length
    this.unread.splice(0, this.unread.findIndex(({ isCommand }) => isCommand) + 1)
    const count = before - this.unheard.length
    this.turn = 'none'
    this.opening = []
    this.cleared = true
    return [
      ...waiting,
      ...(count > 0 ? [{ kind: 'taken_up' as const, count }] : []),
      reset,
      {
        kind: 'result',
        subtype: 'success',
        isError: false,
        sessionId: reset.sessionId,
        durationMs: 0,
        totalCostUsd: null,
        numTurns: 0,
      },
    ]
  }

  /**
   * Each instruction comes back when it is taken up, but not every version sends all of them back: a
   * turn begins with one, and its end leaves none that was written before.
   */
  private take(event: SessionEvent): SessionEvent[] {
    const before = this.unheard.length
    const isOwn = event.kind === 'user_replay' && this.ownIds.includes(event.uuid)
    if (isOwn) {
      this.sendsBack = true
      this.unread = this.unread.filter(({ uuid }) => uuid !== event.uuid)
    } else if (event.kind === 'init') {
      this.turn = 'new'
    } else if (event.kind === 'result') {
      this.turn = 'none'
      this.unread = []
    } else if (this.turn === 'new' && ANSWERS.includes(event.kind)) {
      this.turn = 'answered'
      // Work in the background opens turns, too.
      if (!this.sendsBack) this.unread.shift()
    }
    const count = before - this.unheard.length
    const learnt: SessionEvent[] = count > 0 ? [{ kind: 'taken_up', count }] : []
    return isOwn ? learnt : [...learnt, event]
  }
}
