import { hasAgentTask } from './activity'
import type { EventOf, SessionEvent } from './events'
import { runningParallel } from './parallel-tasks'
import type { SessionSnapshot } from './snapshot'

// How things end whose process went away before them.

export function lostRequest(requestId: string): EventOf<'permission_cancel'> {
  return { kind: 'permission_cancel', requestId, lost: true }
}

export function killedShell(runId: string, command: string): EventOf<'shell_done'> {
  return {
    kind: 'shell_done',
    runId,
    command,
    stdout: '',
    stderr: '',
    exitCode: null,
    truncated: false,
    timedOut: false,
    killed: true,
  }
}

/** Sub-agents that still worked when the turn was over. A server that a session started is no work. */
export function lostAgents(snapshot: SessionSnapshot): SessionEvent[] {
  const agents = runningParallel(snapshot).filter(task => hasAgentTask([task]))
  if (agents.length === 0) return []
  const stopped = { outcome: 'stopped', summary: '', outputFile: '', durationMs: null } as const
  return [
    ...agents.map(({ id }) => ({ kind: 'task_settled' as const, taskId: id, ...stopped })),
    { kind: 'background_tasks', tasks: [] },
  ]
}
