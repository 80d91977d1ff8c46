import type { EventOf } from './events'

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
