import { t } from '../../shared/i18n'
import type { Refusal } from '../../shared/result'
import { lostRequest } from '../../shared/session/cut-off'
import type { SessionRegistry } from './registry'
import type { SessionRuntime } from './runtime'
import { setStatus } from './status-line'
import { tell } from './tell'
import type { SessionTransitions } from './transitions'

/** "rebuilt": the session goes on in a new conversation. */
export type StartKind = 'fresh' | 'resumed' | 'rebuilt'

export interface ProcessLoss {
  kind: 'start_error' | 'exited'
  text: string
  /** The application had asked the process to stop. */
  selfStopped: boolean
}

export interface StartListener {
  onStarted(session: SessionRuntime, how: StartKind): unknown
}

export interface LossListener {
  onLost(session: SessionRuntime, loss: ProcessLoss): unknown
}

export interface LifecycleSteps {
  started(): StartListener[]
  lost(): LossListener[]
}

/** What happens around a session's process, in its order. */
export class LifecycleBook {
  constructor(
    private readonly registry: SessionRegistry,
    private readonly transitions: SessionTransitions,
    private readonly steps: LifecycleSteps,
  ) {}

  /** Right after the driver was started, with no wait in between. */
  started(session: SessionRuntime, how: StartKind): void {
    dropRequests(session)
    this.transitions.apply(session, 'started')
    for (const listener of this.steps.started()) {
      tell('a start', () => listener.onStarted(session, how))
    }
  }

  startFailed(session: SessionRuntime, message: string, missing?: Refusal['missing']): void {
    const text = t.session.startFailed(message)
    setStatus(session.card, text, missing)
    forgetProcess(session)
    session.recordEvent({ kind: 'notice', text, lost: true })
    session.noteUnsent(session.driver?.unheard ?? [])
    this.transitions.apply(session, 'start_error')
    this.tellLost(session, { kind: 'start_error', text, selfStopped: false })
  }

  /** `reason`: it never came to a turn, and said why. */
  exited(session: SessionRuntime, code: number | null, reason?: string): void {
    const text = reason === undefined ? t.session.exited : t.session.startFailed(reason)
    const selfStopped = session.driver?.stopRequested ?? false
    if (code !== 0 && !selfStopped) {
      console.warn(`claude ended with ${code} (session ${session.record.id})`)
    }
    setStatus(session.card, text)
    dropRequests(session)
    forgetProcess(session)
    session.recordEvent({
      kind: 'notice',
      text,
      ...(selfStopped ? { ended: true } : { lost: true }),
    })
    session.noteUnsent(session.driver?.unheard ?? [])
    this.transitions.apply(session, 'exit')
    this.tellLost(session, { kind: 'exited', text, selfStopped })
  }

  /**
   * The application let go of the process to start another. Its end will not be reported, and the
   * state it was in would never be left.
   */
  folded(session: SessionRuntime): void {
    dropRequests(session)
    forgetProcess(session)
    this.transitions.apply(session, 'exit', { silent: true })
  }

  /** The application ends the process in the middle of a turn, and the session rests. */
  putDown(session: SessionRuntime): void {
    dropRequests(session)
    session.forgetBackgroundTasks()
  }

  private tellLost(session: SessionRuntime, loss: ProcessLoss): void {
    this.registry.refresh(session)
    for (const listener of this.steps.lost()) {
      tell('a lost process', () => listener.onLost(session, loss))
    }
  }
}

/** The conversation must not go on asking: nobody would take the answer. */
function dropRequests(session: SessionRuntime): void {
  for (const requestId of session.openRequests) session.recordEvent(lostRequest(requestId))
  session.expirePermissions()
}

function forgetProcess(session: SessionRuntime): void {
  session.ended = null
  session.forgetBackgroundTasks()
  session.forgetContext()
}
