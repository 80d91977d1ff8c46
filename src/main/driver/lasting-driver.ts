import { t } from '../../shared/i18n'
import { type ActionResult, messageOf, refuse } from '../../shared/result'
import { parseApplied } from '../../shared/session/control-replies'
import type { SessionEvent } from '../../shared/session/events'
import type { AppliedSettings } from '../../shared/session/models'
import type { PermissionDecision } from '../../shared/session/permission'
import type {
  ClaudeDriver,
  ControlOptions,
  ControlOutcome,
  ControlRequest,
  DriverHandlers,
  DriverStart,
} from './types'

/** One of `claude`'s own commands needs no model. */
const COMMAND_MS = 5000
/** Which each start asks for, and which is read where none is named. */
const USUAL_MODES = ['bypassPermissions', 'default']

type State =
  | 'awake'
  /** Without a process. */
  | 'resting'
  /** Until the next process is there, and set like the one before. */
  | 'waking'
  | 'over'

/** Null: no process will come. */
type Step = (process: ClaudeDriver | null) => void

/**
 * A session's own driver, which outlasts its process: that may end while nothing happens, and what is
 * written next starts another. To everybody else it is the same one, and set as it was.
 */
export class LastingDriver implements ClaudeDriver {
  /** Null while it rests. */
  process: ClaudeDriver | null
  private handlers: DriverHandlers | null = null
  private state: State = 'awake'
  private stopping = false
  /** What was written while it rested. Only what was said has words. */
  private waiting: { step: Step; words?: string | undefined }[] = []
  /** Requests without an answer. */
  private asked = 0
  /** Something was said, and no turn has ended since. */
  private told = false
  private settings: AppliedSettings = {}
  private mode = ''
  private turnEnded = () => {}

  /** `wake` has the next process started, and handed to `goOn`; or answers why not. */
  constructor(
    first: ClaudeDriver,
    private readonly wake: () => Promise<ActionResult>,
  ) {
    this.process = first
  }

  get running(): boolean {
    return this.state === 'awake' ? this.process?.running === true : this.state !== 'over'
  }

  get listening(): boolean {
    if (this.state === 'awake') return this.process?.listening === true
    return this.running && !this.stopping
  }

  get stopRequested(): boolean {
    return this.stopping
  }

  get unheard(): string[] {
    const waiting = this.waiting.flatMap(({ words }) => words || [])
    return [...(this.process?.unheard ?? []), ...waiting]
  }

  get pid(): number | undefined {
    return this.process?.pid
  }

  start(input: DriverStart, handlers: DriverHandlers): void {
    this.handlers = handlers
    if (this.process) this.startIn(this.process, input)
  }

  send(text: string, words?: string): void {
    this.write(process => {
      this.told = true
      process?.send(text, words)
    }, words ?? '')
  }

  respondPermission(requestId: string, decision: PermissionDecision): void {
    this.write(process => process?.respondPermission(requestId, decision))
  }

  interrupt(): void {
    this.write(process => process?.interrupt())
  }

  async request(
    request: ControlRequest,
    timeoutMs?: number,
    options?: ControlOptions,
  ): Promise<ControlOutcome> {
    const refused: ControlOutcome = { ok: false, error: t.session.notRunning }
    this.asked++
    const outcome = await new Promise<ControlOutcome>(resolve =>
      this.write(process => resolve(process?.request(request, timeoutMs, options) ?? refused)),
    )
    this.asked--
    return outcome
  }

  stop(): void {
    this.stopping = true
    if (this.process) this.process.stop()
    // Told like any other end.
    else queueMicrotask(() => this.end(({ onExit }) => onExit(null)))
  }

  async gone(): Promise<void> {
    await this.process?.gone()
  }

  /**
   * Ends the process, unless it has something to do or doesn't tell what it is set to. `isFree` is asked
   * last, with no wait in between.
   */
  async rest(isFree: () => boolean): Promise<void> {
    const { process } = this
    if (this.state !== 'awake' || !process) return
    const outcome = await process.request({ subtype: 'get_settings' })
    const isIdle = process.listening && this.asked === 0 && !this.told
    if (!outcome.ok || this.state !== 'awake' || !isIdle || !isFree()) return
    this.settings = parseApplied(outcome.result)
    this.state = 'resting'
    this.process = null
    process.stop()
  }

  /** Takes up the process that was made for what waits. False: nothing does. */
  goOn(process: ClaudeDriver, input: DriverStart): boolean {
    if (this.state !== 'waking') return false
    if (this.stopping) return true
    this.process = process
    this.startIn(process, input)
    void this.setAlike(process).then(() => {
      if (this.state === 'over') return
      this.state = 'awake'
      for (const { step } of this.waiting.splice(0)) step(process)
    })
    return true
  }

  private write(step: Step, words?: string): void {
    if (this.state === 'awake' || this.state === 'over') {
      step(this.process)
      return
    }
    this.waiting.push({ step, words })
    if (this.state === 'waking') return
    this.state = 'waking'
    void this.wake()
      .catch(error => refuse(messageOf(error)))
      .then(woken => {
        if (!woken.ok) this.stayAsleep(woken.reason)
      })
  }

  /** Only words that nobody will hear are worth an end that everybody sees. */
  private stayAsleep(reason: string): void {
    if (this.waiting.some(({ words }) => words !== undefined)) {
      this.end(({ onStartError }) => onStartError?.(reason))
    } else {
      this.state = 'resting'
      this.dropWaiting()
    }
  }

  private dropWaiting(): void {
    for (const { step } of this.waiting.splice(0)) step(null)
  }

  private startIn(process: ClaudeDriver, input: DriverStart): void {
    const isCurrent = () => process === this.process
    process.start(input, {
      onEvent: event => {
        if (isCurrent()) this.take(event)
      },
      onExit: code => {
        if (isCurrent()) this.end(({ onExit }) => onExit(code))
      },
      onStartError: message => {
        if (isCurrent()) this.end(({ onStartError }) => onStartError?.(message))
      },
    })
  }

  private take(event: SessionEvent): void {
    if (event.kind === 'result') {
      this.told = false
      this.turnEnded()
    }
    // Before it is set like the one before, nobody has asked `claude` for anything.
    if (this.state === 'waking' && event.kind !== 'notice') return
    if (event.kind === 'init' || event.kind === 'status')
      this.mode = event.permissionMode ?? this.mode
    this.handlers?.onEvent(event)
  }

  private end(tell: (handlers: DriverHandlers) => void): void {
    if (this.state === 'over') return
    this.state = 'over'
    if (this.handlers) tell(this.handlers)
    this.dropWaiting()
  }

  /** `claude` keeps these only for as long as it runs. */
  private async setAlike(process: ClaudeDriver): Promise<void> {
    const { settings, mode } = this
    const outcome = await process.request({ subtype: 'get_settings' })
    const now = outcome.ok ? parseApplied(outcome.result) : settings
    if (settings.model && settings.model !== now.model) {
      await process.request({ subtype: 'set_model', model: settings.model })
    }
    if (mode !== '' && !USUAL_MODES.includes(mode)) {
      await process.request({ subtype: 'set_permission_mode', mode })
    }
    for (const name of ['effort', 'advisor'] as const) {
      const value = settings[name]
      if (value && value !== now[name]) await this.command(process, `/${name} ${value}`)
    }
  }

  /** Settles once `claude` has run it. */
  private command(process: ClaudeDriver, text: string): Promise<void> {
    return new Promise(resolve => {
      const timer = setTimeout(resolve, COMMAND_MS)
      this.turnEnded = () => {
        clearTimeout(timer)
        resolve()
      }
      process.send(text)
    })
  }
}
