/** Stored with the session and shown on its card. */
export type SessionState =
  /** Its worktree is being made; its process is about to start. */
  | 'starting'
  | 'waiting_input'
  | 'running'
  /** The turn is over, but work it started still runs and may open a new turn by itself. */
  | 'background'
  | 'waiting_permission'
  /** Restored without a process; it starts again only when resumed. */
  | 'dormant'
  | 'exited'
  /** Never started: no process, no worktree. */
  | 'pending'

export type SessionTrigger =
  | 'started'
  | 'send'
  | 'turn_start'
  | 'permission_request'
  | 'permission_resolved'
  | 'result'
  | 'result_background'
  | 'background_idle'
  | 'exit'
  | 'start_error'
