import { existsSync } from 'node:fs'
import { t } from '../../../shared/i18n'
import { messageOf } from '../../../shared/result'
import type { SessionEvent } from '../../../shared/session/events'
import { SubSession } from '../../driver/sub-session'
import type { ClaudeDriver } from '../../driver/types'
import type { SideProcess } from '../../side-runs/side-process'
import type { AnswerEvents, Answerer } from './answerer'
import type { PrForkSource } from './pr-sessions'

/**
 * The conversation that made the pull request, asked in copies: each question in a copy of the last
 * answered one, and the conversation itself is never written to. No process waits between questions.
 */
export class ForkAnswerer implements Answerer {
  readonly source: PrForkSource['kind']
  readonly inFlight: string | null
  private ended = false
  private branch: string | null = null
  private readonly drivers = new Set<ClaudeDriver>()

  constructor(private readonly from: PrForkSource) {
    this.source = from.kind
    this.inFlight = from.inFlight
  }

  /** The folder goes with its session; then a copy in the trash can still be asked. */
  get lost(): boolean {
    return this.ended || !existsSync(this.from.cwd)
  }

  get begun(): boolean {
    return this.branch !== null
  }

  ask(prompt: string, on: AnswerEvents): SideProcess {
    const { failed } = t.github.understand.ask
    const { cwd, tools, model, claudeSessionId } = this.from
    const forked = this.branch ?? claudeSessionId
    let own: string | null = null
    let notice = ''
    let ended = false
    const answer = new GrowingAnswer()

    const end = (error: string | null) => {
      if (ended) return
      ended = true
      sub.dispose()
      on.onEnd(error)
    }
    const read = (event: SessionEvent) => {
      if (event.kind === 'init') {
        if (event.sessionId !== forked) own = event.sessionId
        on.onPhase('reading')
      } else if (event.kind === 'partial' && event.block === 'thinking') on.onPhase('thinking')
      else if (event.kind === 'notice') notice = event.text
      else if (answer.take(event)) {
        on.onPhase('writing')
        on.onText(answer.text)
      } else if (event.kind === 'result') {
        if (!event.isError) this.branch = own ?? this.branch
        end(event.isError ? failed('') : null)
      }
    }
    const sub = new SubSession({
      createDriver: () => this.createDriver(),
      onAppend({ event }) {
        if (!ended) read(event)
      },
      onState: state => {
        if (state !== 'exited' || ended) return
        this.ended = own === null
        end(failed(notice))
      },
    })
    try {
      const start = { cwd, tools, model, mainSessionId: forked, mainTurn: 0, partial: true }
      const { error } = sub.open(start)
      if (error !== null) end(failed(error))
    } catch (error) {
      end(failed(messageOf(error)))
    }
    if (!ended) {
      on.onPhase('starting')
      sub.send(prompt)
    }
    return {
      kill() {
        ended = true
        sub.dispose()
      },
    }
  }

  async end(): Promise<void> {
    await Promise.all([...this.drivers].map(driver => driver.gone()))
    await this.from.discard?.()
  }

  private createDriver(): ClaudeDriver {
    const driver = this.from.createDriver()
    for (const former of this.drivers) if (!former.running) this.drivers.delete(former)
    this.drivers.add(driver)
    return driver
  }
}

/** Finished messages, and the one that is being written. */
class GrowingAnswer {
  private readonly finished: string[] = []
  private streamed = ''

  /** False when the event has nothing to do with it. */
  take(event: SessionEvent): boolean {
    if (event.kind === 'assistant_text') {
      this.finished.push(event.text)
      this.streamed = ''
    } else if (event.kind === 'partial' && event.text) this.streamed += event.text
    else return false
    return true
  }

  get text(): string {
    return [...this.finished, this.streamed].filter(text => text !== '').join('\n\n')
  }
}
