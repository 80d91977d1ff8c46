import type { TeamLetter } from '../../shared/session/events'
import type { SessionRuntime } from '../session/runtime'

/** What a manager owes the person. */
interface Talk {
  /**
   * The person wrote to it. Words that came in the middle of a turn may get a turn of their own, so two
   * ends may answer them.
   */
  answers: number
  /** It was handed a question that only the person may answer. */
  policy: boolean
}

/** What goes on between the person and the managers of teams. */
export class PersonTalk {
  private readonly talks = new Map<string, Talk>()

  /** `tellReply`: the notice of its last reply may still wait for something else than the team. */
  constructor(private readonly deps: { tellReply(manager: SessionRuntime): void }) {}

  /** Before the person's words are written: afterwards every session runs. */
  beforeWords(manager: SessionRuntime): void {
    const answers = manager.record.state === 'running' ? 2 : 1
    this.talks.set(manager.record.id, { answers, policy: false })
  }

  /** Also when they wrote on another device. */
  noteWords({ record }: SessionRuntime): void {
    const answers = Math.max(1, this.talks.get(record.id)?.answers ?? 0)
    this.talks.set(record.id, { answers, policy: false })
  }

  /** They opened the session's next turn. */
  noteLetters(manager: SessionRuntime, letters: TeamLetter[]): void {
    const { id } = manager.record
    if (this.talks.has(id)) this.deps.tellReply(manager)
    const policy = letters.some(({ role }) => role === 'policy')
    const asks = policy || (this.talks.get(id)?.policy ?? false)
    if (asks) this.talks.set(id, { answers: 0, policy: true })
    else this.talks.delete(id)
  }

  /** What the manager still owed when its turn ended. A turn with content answers once. */
  turnEnded({ record }: SessionRuntime, empty: boolean): { answered: boolean; policy: boolean } {
    const talk = this.talks.get(record.id)
    if (talk && !empty) this.talks.set(record.id, { ...talk, answers: talk.answers - 1 })
    return { answered: (talk?.answers ?? 0) > 0, policy: talk?.policy ?? false }
  }

  /** The team has another manager, who still owes the person what this one did. */
  move(from: SessionRuntime, to: SessionRuntime): void {
    const talk = this.talks.get(from.record.id)
    if (talk) this.talks.set(to.record.id, talk)
    this.forget(from.record.id)
  }

  forget(sessionId: string): void {
    this.talks.delete(sessionId)
  }
}
