import type { SessionRegistry } from '../session/registry'
import type { OrchestratorDeps } from './deps'

/** Owns the live sessions, and builds and joins the books around them. */
export class Orchestrator {
  declare readonly registry: SessionRegistry

  constructor(readonly deps: OrchestratorDeps) {}

  /** Takes up what the last run left. Starts no process; a step that fails is told, never thrown. */
  async init(): Promise<void> {}

  /** Ends every process and timer of the sessions, without waiting. */
  stopAll(): void {}

  /** After `stopAll`: settles once nothing runs any more and every ledger and history is written. */
  async gone(): Promise<void> {}

  /** What a card shows of its repository's account changed. */
  publishCards(): void {
    this.registry.publish()
  }

  /** The repository and worktree of every session. */
  places(): { repoPath: string; worktreePath: string | null }[] {
    return this.registry.all().map(({ record }) => record)
  }
}
