import type { EventOf, SessionEvent } from './events'

/** How a "!" command ends that the application stops, or that went away with it. */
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

/** The "!" commands that have a start and no end. */
export function openShellRuns(events: SessionEvent[]): EventOf<'shell_started'>[] {
  const open = new Map<string, EventOf<'shell_started'>>()
  for (const event of events) {
    if (event.kind === 'shell_started') open.set(event.runId, event)
    else if (event.kind === 'shell_done') open.delete(event.runId)
  }
  return [...open.values()]
}
