import type { IpcHandlers } from '../../shared/api-spec'
import type { Orchestrator } from './orchestrator'

/** The page's calls about sessions, groups and the trash. */
export function sessionHandlers(_hub: Orchestrator) {
  return {} satisfies Partial<IpcHandlers>
}
