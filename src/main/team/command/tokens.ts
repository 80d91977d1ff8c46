import { randomBytes } from 'node:crypto'
import type { TeamEnv } from '../../driver/types'
import type { SessionRuntime } from '../../session/runtime'

/** Where the `vantrel` command lies, and where it calls. */
export interface TeamPlace {
  socketPath: string
  binDir: string
}

/** Tells which session a call of the `vantrel` command comes from. */
export class TeamTokens {
  private readonly holders = new Map<string, { token: string; session: SessionRuntime }>()

  constructor(private readonly place: TeamPlace) {}

  /**
   * For one start of the session's own process; the token of the start before is void. One that only
   * rested keeps its own, as does what it left running.
   */
  envFor(session: SessionRuntime): TeamEnv {
    const held = this.holders.get(session.record.id)
    const isSame = held?.session === session && session.driver?.listening
    const token = isSame ? held.token : randomBytes(32).toString('hex')
    this.holders.set(session.record.id, { token, session })
    const { socketPath, binDir } = this.place
    return { VANTREL_SOCKET: socketPath, VANTREL_SESSION_TOKEN: token, VANTREL_BIN: binDir }
  }

  /** What the session's process started may outlive it, and acts for nobody then. */
  callerOf(token: string): SessionRuntime | null {
    const holder = [...this.holders.values()].find(held => held.token === token)
    if (!holder || holder.session.disposed) return null
    return holder.session.driver?.listening ? holder.session : null
  }

  forget(sessionId: string): void {
    this.holders.delete(sessionId)
  }
}
