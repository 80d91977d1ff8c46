import type { TaskCard } from './card'
import type { SettledTask } from './snapshot'

/** The background work of one session: running tasks oldest first, settled ones newest first. */
export interface ParallelWork {
  running: (TaskCard & { lastTool: string | null })[]
  settled: SettledTask[]
}
