import { randomUUID } from 'node:crypto'
import { t } from '../../shared/i18n'
import type { SessionEvent } from '../../shared/session/events'
import type { PermissionDecision } from '../../shared/session/permission'
import { parseEventLine } from '../../shared/session/stream-reader'
import {
  controlAckLine,
  interruptLine,
  permissionAllowLine,
  permissionDenyLine,
  setPermissionModeLine,
} from '../../shared/session/stream-writer'
import { ControlQueue } from './control-queue'
import { buildArgs, degraded } from './launch-args'
import { Told } from './told'
import type {
  ClaudeDriver,
  ControlOptions,
  ControlOutcome,
  ControlRequest,
  DriverHandlers,
  DriverProcess,
  DriverStart,
  Spawner,
} from './types'

/** Characters kept of what a start says on standard error; read only to find a flag named there. */
const STDERR_KEEP = 65_536
const CONTROL_TIMEOUT_MS = 5000
const INSTANT_DEATH_MS = 3000

/**
 * One `claude` process: its command line, its protocol and its life. Nobody else writes to it.
 *
 * A process that dies before it says anything is started again with a launch flag less, because an
 * older version may not know one of them.
 */
export class SessionDriver implements ClaudeDriver {
  private proc: DriverProcess | null = null
  private input: DriverStart = { cwd: '', resumeSessionId: null }
  private callbacks: DriverHandlers | null = null
  private startTime = 0
  /** The process has written a line, readable or not. */
  private eventReceived = false
  private stderr = ''
  private stopping = false
  private told = new Told({ resumed: false })
  private goneListeners: (() => void)[] = []
  private readonly controls = new ControlQueue(line => this.write(line))

  constructor(private readonly spawner: Spawner) {}

  get running(): boolean {
    return this.proc !== null
  }

  get pid(): number | undefined {
    return this.proc?.pid
  }

  get listening(): boolean {
    if (!this.proc || this.proc.unstarted || this.stopping) return false
    // What a process that never spoke has not read goes to the one that is started after it.
    return !this.eventReceived || !this.proc.ended?.()
  }

  get stopRequested(): boolean {
    return this.stopping
  }

  get unheard(): string[] {
    return this.told.unheard
  }

  get idle(): boolean {
    return this.told.isDone
  }

  start(input: DriverStart, handlers: DriverHandlers): void {
    this.input = input
    this.told = new Told({ resumed: input.resumeSessionId !== null })
    this.callbacks = handlers
    this.stopping = false
    this.startProcess(buildArgs(input))
  }

  send(text: string, words: string | null = null): void {
    if (this.proc) this.write(this.told.add(text, words))
  }

  respondPermission(requestId: string, decision: PermissionDecision): void {
    const { allow, message, updatedInput } = decision
    this.write(
      allow
        ? permissionAllowLine(requestId, updatedInput as object | undefined)
        : permissionDenyLine(requestId, message || t.prompt.denied),
    )
  }

  setPermissionMode(mode: string): void {
    this.write(setPermissionModeLine(randomUUID(), mode))
  }

  /** `claude` then closes the turn with an error, like any other end of a turn. */
  interrupt(): void {
    this.write(interruptLine(randomUUID()))
  }

  request(
    request: ControlRequest,
    timeoutMs = CONTROL_TIMEOUT_MS,
    { urgent = false }: ControlOptions = {},
  ): Promise<ControlOutcome> {
    return this.controls.request(request, timeoutMs, urgent)
  }

  stop(): void {
    this.stopping = true
    this.proc?.kill()
  }

  gone(): Promise<void> {
    if (!this.proc) return Promise.resolve()
    return new Promise(resolve => this.goneListeners.push(resolve))
  }

  private write(line: string): boolean {
    this.proc?.writeLine(line)
    return this.proc !== null
  }

  private startProcess(args: string[]): void {
    this.startTime = Date.now()
    this.eventReceived = false
    this.stderr = ''
    const proc = this.spawner(args, { cwd: this.input.cwd })
    this.proc = proc
    proc.onStderr?.(chunk => {
      if (this.stderr.length < STDERR_KEEP) {
        this.stderr = (this.stderr + chunk).slice(0, STDERR_KEEP)
      }
    })
    proc.onLine(line => this.handleLine(line))
    proc.onError?.(error => this.handleStartError(error))
    proc.onExit(code => {
      // One that could not be started may tell of an end, too.
      if (proc === this.proc) this.handleExit(code, args)
    })
  }

  private handleLine(line: string): void {
    this.eventReceived = true
    const event = parseEventLine(line)
    if (!event) return
    switch (event.kind) {
      case 'control_other':
        // `claude` must never wait for an answer that nobody here knows.
        this.write(controlAckLine(event.requestId))
        break
      case 'control_response': {
        const { requestId, ok, result, error } = event
        this.controls.answer(
          requestId,
          ok ? { ok, result } : { ok, error: error ?? t.session.unknownError },
        )
        break
      }
      default:
        for (const learnt of this.told.follow(event)) this.emit(learnt)
    }
  }

  private emit(event: SessionEvent): void {
    try {
      this.callbacks?.onEvent(event)
    } catch (error) {
      // The lines behind this one belong to the conversation as well.
      console.error(`A ${event.kind} event could not be handled`, error)
    }
  }

  private handleStartError(error: Error): void {
    if (this.stopping) return
    this.proc = null
    this.controls.fail(t.session.startFailedPlain)
    try {
      this.callbacks?.onStartError?.(error.message)
    } finally {
      this.tellGone()
    }
  }

  private handleExit(code: number | null, args: string[]): void {
    this.proc = null
    this.controls.fail(t.session.exited)
    const next = this.diedAtOnce(code)
      ? degraded(args, this.stderr, this.input.mayBeGone === true)
      : null
    if (!next) {
      for (const learnt of this.told.end()) this.emit(learnt)
      try {
        this.callbacks?.onExit(code)
      } finally {
        this.tellGone()
      }
      return
    }
    this.emit(next.notice)
    this.startProcess(next.args)
    // Under their old ids, so that their echoes are still known as this driver's own.
    for (const line of this.told.unreadLines) this.write(line)
  }

  private diedAtOnce(code: number | null): boolean {
    const { degrade = true, mayBeGone = false } = this.input
    return (
      degrade &&
      !this.stopping &&
      code !== 0 &&
      !this.eventReceived &&
      // A search for a conversation that is gone takes as long as it takes.
      (mayBeGone || Date.now() - this.startTime < INSTANT_DEATH_MS)
    )
  }

  private tellGone(): void {
    for (const listener of this.goneListeners.splice(0)) listener()
  }
}
