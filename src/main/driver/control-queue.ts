import { randomUUID } from 'node:crypto'
import { t } from '../../shared/i18n'
import { controlRequestLine } from '../../shared/session/stream-writer'
import type { ControlOutcome } from './types'

interface Pending {
  id: string
  settle(outcome: ControlOutcome): void
}

/**
 * `claude` answers control requests one after another, so only one is written at a time: behind a
 * slow one, a second would spend its own time limit waiting.
 */
export class ControlQueue {
  private readonly waiting: (() => void)[] = []
  /** Written and unanswered, or just answered: the next one waits until the handler is done. */
  private inFlight = false
  private pending: Pending | null = null

  /** `write` answers false when there is no process to write to. */
  constructor(private readonly write: (line: string) => boolean) {}

  request(request: object, timeoutMs: number, urgent: boolean): Promise<ControlOutcome> {
    return new Promise(resolve => {
      const step = () => this.ask(request, timeoutMs, resolve)
      if (urgent) this.waiting.unshift(step)
      else this.waiting.push(step)
      this.pump()
    })
  }

  /** An answer that came too late, or that nobody waits for, does nothing. */
  answer(id: string, outcome: ControlOutcome): void {
    if (this.pending?.id === id) this.pending.settle(outcome)
  }

  /** The process is gone. */
  fail(error: string): void {
    this.pending?.settle({ ok: false, error })
  }

  private pump(): void {
    if (this.inFlight) return
    const step = this.waiting.shift()
    if (!step) return
    this.inFlight = true
    step()
  }

  private ask(
    request: object,
    timeoutMs: number,
    resolve: (outcome: ControlOutcome) => void,
  ): void {
    const id = randomUUID()
    const timer = setTimeout(
      () => this.answer(id, { ok: false, error: t.session.noResponse(timeoutMs) }),
      timeoutMs,
    )
    const settle = (outcome: ControlOutcome) => {
      clearTimeout(timer)
      this.pending = null
      resolve(outcome)
      queueMicrotask(() => {
        this.inFlight = false
        this.pump()
      })
    }
    this.pending = { id, settle }
    if (!this.write(controlRequestLine(id, request))) {
      settle({ ok: false, error: t.session.notRunning })
    }
  }
}
