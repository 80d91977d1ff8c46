import { t } from '../../../shared/i18n'
import { type ActionResult, messageOf } from '../../../shared/result'
import type { SessionEvent, TeamLetter } from '../../../shared/session/events'
import { shortId } from '../../../shared/session/heading'
import { type CommandReply, refuse } from '../../../shared/team/command-reply'
import { SUB_TOOLS } from '../../driver/fork-source'
import { SubSession } from '../../driver/sub-session'
import type { ClaudeDriver, SubOpenInput } from '../../driver/types'
import { headingOf, type SessionRuntime } from '../../session/runtime'
import { letterFrom } from '../letter-from'
import { inTime } from './in-time'

const PER_TURN = 3
/** Before the command itself gives up. */
const ANSWER_MS = 100_000
/** A copy that still answers costs as much as the conversation it is made of. */
const ASK_LATE_LIMIT_MS = 600_000

interface TeamQuestionsDeps {
  ensureSpawnEnv(session: SessionRuntime): Promise<ActionResult>
  /** The conversation to branch from. Rejects when the session's account is gone. */
  sourceFor(session: SessionRuntime): Promise<string | null>
  modelFor(session: SessionRuntime): string | null
  createDriver(session: SessionRuntime): ClaudeDriver
  inFlightOf(session: SessionRuntime): Promise<string | null>
  /** Brings an answer that the command didn't wait for. */
  deliver(asker: SessionRuntime, letter: TeamLetter): void
}

/** Has a read-only copy of a session answer another one, while its own work goes on. */
export class TeamQuestions {
  /** By the id of the asked session, which answers one question at a time. */
  private readonly copies = new Map<string, AskedCopy>()
  private readonly counts = new WeakMap<SessionRuntime, { turn: number; asked: number }>()

  constructor(private readonly deps: TeamQuestionsDeps) {}

  async ask(asker: SessionRuntime, peer: SessionRuntime, question: string): Promise<CommandReply> {
    const { refused, timeoutLater } = t.prompt.team
    const { id, claudeSessionId } = peer.record
    if (question.trim() === '') return refuse(refused.noQuestion)
    if (!claudeSessionId) return refuse(refused.notStarted)
    if (this.copies.has(id)) return refuse(refused.busy)
    if (!this.count(asker)) return refuse(refused.tooMany(PER_TURN))

    const copy = new AskedCopy(asker, peer)
    this.copies.set(id, copy)
    void copy.reply.then(() => this.copies.delete(id))
    this.open(copy, question).catch(error => copy.end(refuse(refused.failed(messageOf(error)))))
    const reply = await inTime(copy.reply, ANSWER_MS)
    if (reply) return reply
    void this.waitOn(copy)
    return refuse(timeoutLater)
  }

  /** Of a session that goes away: it is neither asked nor told any more. */
  forget(sessionId: string): void {
    const { failed, delivery } = t.prompt.team.refused
    for (const copy of this.copies.values()) {
      const ids = [copy.peer.record.id, copy.asker.record.id]
      if (ids.includes(sessionId)) copy.end(refuse(failed(delivery('gone'))))
    }
  }

  dispose(): void {
    for (const copy of this.copies.values()) copy.end(refuse(t.prompt.team.refused.failed('')))
  }

  /** False when the session has asked enough in its present turn. */
  private count(asker: SessionRuntime): boolean {
    const turn = asker.completedTurns
    const before = this.counts.get(asker)
    const asked = before?.turn === turn ? before.asked : 0
    if (asked < PER_TURN) this.counts.set(asker, { turn, asked: asked + 1 })
    return asked < PER_TURN
  }

  private async open(copy: AskedCopy, question: string): Promise<void> {
    const { deps } = this
    const { refused, askLead } = t.prompt.team
    const { peer } = copy
    const gate = await deps.ensureSpawnEnv(peer)
    if (!gate.ok) return copy.end(refuse(refused.failed(gate.reason)))
    const mainSessionId = await deps.sourceFor(peer)
    const turn = await deps.inFlightOf(peer)
    const { worktreePath, repoPath } = peer.record
    if (peer.disposed) return copy.end(refuse(refused.notStarted))
    const input = {
      cwd: worktreePath ?? repoPath,
      mainSessionId,
      mainTurn: peer.completedTurns,
      tools: SUB_TOOLS,
      model: deps.modelFor(peer),
    }
    const prompt = turn === null ? question : `${turn}\n\n${askLead}${question}`
    copy.run(input, () => deps.createDriver(peer), prompt)
  }

  private async waitOn(copy: AskedCopy): Promise<void> {
    const { asker, peer } = copy
    const late = await inTime(copy.reply, ASK_LATE_LIMIT_MS)
    if (!late) return copy.end(refuse(t.prompt.team.refused.timeout))
    if (!late.ok || asker.disposed) return
    this.deps.deliver(asker, letterFrom(peer, 'answer', late.text))
  }
}

/** One question to a copy of a session. Its reply comes once, whatever happens. */
class AskedCopy {
  readonly reply: Promise<CommandReply>
  private settle: (reply: CommandReply) => void = () => {}
  private branch: SubSession | null = null
  private ended = false
  private answer = ''
  private notice = ''

  constructor(
    readonly asker: SessionRuntime,
    readonly peer: SessionRuntime,
  ) {
    this.reply = new Promise(resolve => {
      this.settle = resolve
    })
  }

  run(input: SubOpenInput, createDriver: () => ClaudeDriver, prompt: string): void {
    if (this.ended) return
    const { failed } = t.prompt.team.refused
    this.branch = new SubSession({
      createDriver,
      onAppend: ({ event }) => this.note(event),
      onState: state => {
        if (state === 'exited') this.end(refuse(failed(this.notice)))
      },
    })
    const { error } = this.branch.open(input)
    if (error !== null) this.end(refuse(failed(error)))
    else this.branch.send(prompt)
  }

  end(reply: CommandReply): void {
    this.ended = true
    this.branch?.dispose()
    this.settle(reply)
  }

  private note(event: SessionEvent): void {
    if (event.kind === 'notice') this.notice = event.text
    if (event.kind === 'assistant_text') this.answer = event.text.trim() || this.answer
    if (event.kind !== 'result') return
    const { askHead, askEmpty, refused } = t.prompt.team
    const { peer, answer } = this
    const heard = answer || askEmpty(shortId(peer.record.id))
    this.end(
      event.isError
        ? refuse(refused.failed(answer))
        : { ok: true, text: `${askHead(headingOf(peer))}\n\n${heard}` },
    )
  }
}
