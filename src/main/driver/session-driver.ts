import { randomUUID } from 'node:crypto'
import { t } from '../../shared/i18n'
import { type EventKind, isEmptyTurn, type SessionEvent } from '../../shared/session/events'
import type { PermissionDecision } from '../../shared/session/permission'
import { parseEventLine } from '../../shared/session/stream-reader'
import {
  controlAckLine,
  interruptLine,
  permissionAllowLine,
  permissionDenyLine,
  setPermissionModeLine,
  userMessageLine,
} from '../../shared/session/stream-writer'
import { ControlQueue } from './control-queue'
import { buildArgs, degraded } from './launch-args'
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
const OWN_PROMPTS_KEPT = 200
const INSTANT_DEATH_MS = 3000

const ANSWERS: EventKind[] = ['assistant_text', 'assistant_thinking', 'tool_use']

/** An instruction that was written to the process. */
interface Written {
  uuid: string
  line: string
  words: string | null
}

/**
 * One `claude` process: its command line, its protocol and its life. Nobody else writes to it.
 *
 * A process that dies before it says anything is started again with a launch flag less, because an
 * older version may not know one of them.
 */
export class SessionDriver implements ClaudeDriver {
  private proc: DriverProcess | null = null
  private cwd = ''
  private degrade = true
  private mayBeGone = false
  private callbacks: DriverHandlers | null = null
  private startTime = 0
  /** The process has written a line, readable or not. */
  private eventReceived = false
  private stderr = ''
  private stopping = false
  private spawnFailed = false
  /** Newest first. `claude` sends every instruction back, and may do so twice. */
  private ownPrompts: string[] = []
  private unread: Written[] = []
  /** This version tells which instruction it takes up. */
  private sendsBack = false
  /** Nothing was said in it yet. */
  private turnIsNew = false
  /** Right after a resume can come an empty turn, which has read nothing. */
  private mayOpenEmpty = false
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
    return this.unread.flatMap(({ words }) => words || [])
  }

  start(input: DriverStart, handlers: DriverHandlers): void {
    this.cwd = input.cwd
    this.degrade = input.degrade !== false
    this.mayBeGone = input.mayBeGone === true
    this.mayOpenEmpty = input.resumeSessionId !== null
    this.callbacks = handlers
    this.stopping = false
    this.spawnFailed = false
    this.startProcess(buildArgs(input))
  }

  send(text: string, words: string | null = null): void {
    if (!this.proc) return
    const uuid = randomUUID()
    this.ownPrompts = [uuid, ...this.ownPrompts].slice(0, OWN_PROMPTS_KEPT)
    const line = userMessageLine(text, uuid)
    this.unread.push({ uuid, line, words })
    this.write(line)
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
    const proc = this.spawner(args, { cwd: this.cwd })
    this.proc = proc
    proc.onStderr?.(chunk => {
      if (this.stderr.length < STDERR_KEEP) {
        this.stderr = (this.stderr + chunk).slice(0, STDERR_KEEP)
      }
    })
    proc.onLine(line => this.handleLine(line))
    proc.onError?.(error => this.handleStartError(error))
    proc.onExit(code => this.handleExit(code, args))
  }

  private handleLine(line: string): void {
    this.eventReceived = true
    const event = parseEventLine(line)
    if (!event) return
    this.noteRead(event)
    switch (event.kind) {
      case 'control_other':
        // `claude` must never wait for an answer that nobody here knows.
        this.write(controlAckLine(event.requestId))
        return
      case 'control_response': {
        const { requestId, ok, result, error } = event
        this.controls.answer(
          requestId,
          ok ? { ok, result } : { ok, error: error ?? t.session.unknownError },
        )
        return
      }
      case 'user_replay':
        if (this.ownPrompts.includes(event.uuid)) return
    }
    this.emit(event)
  }

  /**
   * Each instruction comes back when it is taken up, but not every version sends all of them back: a
   * turn begins with one, and its end leaves none that was written before.
   */
  private noteRead(event: SessionEvent): void {
    const before = this.unheard.length
    if (event.kind === 'user_replay' && this.ownPrompts.includes(event.uuid)) {
      this.sendsBack = true
      this.unread = this.unread.filter(({ uuid }) => uuid !== event.uuid)
    } else if (event.kind === 'init') {
      this.turnIsNew = true
    } else if (event.kind === 'result') {
      // Any other empty one was a command that needs no model.
      if (!this.mayOpenEmpty || !isEmptyTurn(event) || event.isError) this.unread = []
      this.mayOpenEmpty = false
    } else if (this.turnIsNew && ANSWERS.includes(event.kind)) {
      this.turnIsNew = false
      // Work in the background opens turns, too.
      if (!this.sendsBack) this.unread.shift()
    }
    const count = before - this.unheard.length
    if (count > 0) this.emit({ kind: 'taken_up', count })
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
    this.spawnFailed = true
    this.proc = null
    this.controls.fail(t.session.startFailedPlain)
    try {
      this.callbacks?.onStartError?.(error.message)
    } finally {
      this.tellGone()
    }
  }

  private handleExit(code: number | null, args: string[]): void {
    if (this.spawnFailed) return
    this.proc = null
    this.controls.fail(t.session.exited)
    const next = this.diedAtOnce(code) ? degraded(args, this.stderr, this.mayBeGone) : null
    if (!next) {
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
    for (const { line } of this.unread) this.write(line)
  }

  private diedAtOnce(code: number | null): boolean {
    return (
      this.degrade &&
      !this.stopping &&
      code !== 0 &&
      !this.eventReceived &&
      // A search for a conversation that is gone takes as long as it takes.
      (this.mayBeGone || Date.now() - this.startTime < INSTANT_DEATH_MS)
    )
  }

  private tellGone(): void {
    for (const listener of this.goneListeners.splice(0)) listener()
  }
}
