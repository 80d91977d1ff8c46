import { realpath } from 'node:fs/promises'
import { endLeft, type LeftRunning, leftRunning } from '../programs/left-running'
import type { SessionRuntime } from '../session/runtime'
import type { Orchestrator } from './orchestrator'

/**
 * What sessions left running, such as a server behind "&". It may outlive their `claude`, so that a page in
 * the user's browser stays, but neither its session nor the application.
 */
export class LeftPrograms {
  constructor(private readonly hub: Orchestrator) {}

  /** Also commands that a `claude` is waiting for, but not that one and its tool servers. */
  async of(sessions: SessionRuntime[]): Promise<LeftRunning[]> {
    const places = sessions.map(({ record }) => realpath(record.worktreePath ?? '').catch(() => []))
    const folders = (await Promise.all(places)).flat()
    const mark = `VANTREL_BIN=${this.hub.deps.teamPlace.binDir}`
    const left = await leftRunning(mark, folders)
    return left.filter(({ group }) => !sessions.some(({ driver }) => driver?.pid === group))
  }

  async end(sessions: SessionRuntime[]): Promise<void> {
    await endLeft(await this.of(sessions))
  }
}
