import { t } from '../../../shared/i18n'
import { messageOf } from '../../../shared/result'
import { type CommandReply, refuse, say } from '../../../shared/team/command-reply'
import { resolvePeer } from '../../../shared/team/peers'
import { isTeamVerb, type TeamVerb } from '../../../shared/team/verbs'
import type { TeamEnv } from '../../driver/types'
import type { SessionRuntime } from '../../session/runtime'
import type { TeamQuestions } from './questions'
import type { CommandRequest } from './server'
import type { TeamVerbs } from './team-verbs'
import type { TeamTokens } from './tokens'

/** Verbs whose second word names a session. */
type AboutSession = Exclude<TeamVerb, 'sessions' | 'report' | 'spawn'>

/** A call whose caller is known. */
export interface CommandCall extends CommandRequest {
  caller: SessionRuntime
}

export type AnswerCall = (call: CommandCall) => CommandReply | Promise<CommandReply>

interface TeamCommandsDeps {
  tokens: TeamTokens
  sessions(): SessionRuntime[]
  /** What other books answer, by the verb. */
  forwarded: ReadonlyMap<string, AnswerCall>
  list(caller: SessionRuntime, others: SessionRuntime[]): string
  show(session: SessionRuntime): Promise<string>
  questions: TeamQuestions
  team: TeamVerbs
}

/** Answers every call of the `vantrel` command. */
export class TeamCommands {
  constructor(private readonly deps: TeamCommandsDeps) {}

  /** For one start of the session's own process. */
  envFor(session: SessionRuntime): TeamEnv {
    return this.deps.tokens.envFor(session)
  }

  forget(sessionId: string): void {
    this.deps.tokens.forget(sessionId)
    this.deps.questions.forget(sessionId)
  }

  dispose(): void {
    this.deps.questions.dispose()
  }

  /** Never rejects. */
  async handle(request: CommandRequest): Promise<CommandReply> {
    const { refused } = t.prompt.team
    const caller = this.deps.tokens.callerOf(request.token)
    if (!caller) return refuse(refused.noToken)
    try {
      return await this.answer({ ...request, caller })
    } catch (error) {
      console.warn(`vantrel ${request.verb} failed`, error)
      return refuse(refused.failed(messageOf(error)))
    }
  }

  private answer(call: CommandCall): CommandReply | Promise<CommandReply> {
    const { forwarded, list, team } = this.deps
    const { caller, verb, to, q } = call
    const { help, refused } = t.prompt.team
    const other = forwarded.get(verb)
    if (other) return other(call)
    if (verb === 'help') return say(help)
    if (!isTeamVerb(verb)) return refuse(refused.unknownVerb(verb))
    if (verb === 'sessions') return say(list(caller, this.others(caller)))
    if (verb === 'report') return team.report(caller, q)

    const misplaced = {
      '--grill': refused.grillPlace,
      '--after': refused.afterPlace,
      '--pr': refused.prPlace,
      '--answer': refused.answerPlace,
    }
    if (isFlag(misplaced, to)) return refuse(misplaced[to])
    if (verb === 'spawn') return team.spawn(caller, to.trim(), q, call.gone)
    if (to.trim() === '') return refuse(refused.noTarget)
    const found = resolvePeer(
      this.others(caller).map(session => ({ id: session.record.id, session })),
      to,
    )
    return found.ok ? this.about(verb, call, found.peer.session) : refuse(refused[found.reason](to))
  }

  private about(verb: AboutSession, { caller, to, q, gone }: CommandCall, peer: SessionRuntime) {
    const { questions, show, team } = this.deps
    switch (verb) {
      case 'show':
        return show(peer).then(say)
      case 'ask':
        // Its answer would go with it.
        team.keepMember(caller, peer)
        return questions.ask(caller, peer, q)
      case 'tell':
        return team.tell(caller, peer, to, q, gone)
      default:
        return team[verb](caller, peer, to)
    }
  }

  private others(caller: SessionRuntime): SessionRuntime[] {
    const { repoPath } = caller.record
    return this.deps
      .sessions()
      .filter(({ record, disposed }) => record.repoPath === repoPath && !disposed)
      .filter(session => session !== caller)
  }
}

function isFlag<T extends object>(flags: T, word: string): word is keyof T & string {
  return Object.hasOwn(flags, word)
}
