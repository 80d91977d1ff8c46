import type { CatchupEntry } from '../../shared/catchup'
import { t } from '../../shared/i18n'
import { messageOf, type Refusal, refuse } from '../../shared/result'
import type { CardData } from '../../shared/session/card'
import type { Theme } from '../../shared/shell/theme'
import type { Variables } from '../driver/types'
import { toasts } from '../shell/toast-bus'
import type { DigestEngine } from '../side-runs/digest-engine'
import type { JobQueue } from '../side-runs/job-queue'
import { summarize } from './card-summary'
import { pageName, savePage } from './page-files'
import { headingOf, renderCatchupHtml } from './page-html'
import type { SessionMaterial } from './prompts'
import { NotShaped, type PageOrder, writePage } from './write-page'

/** What a card shows of a session's summary and its spec page. */
export interface DigestUpdate {
  statusLine?: string
  checklist?: CardData['checklist']
  /** A page is being written now. */
  formatting: boolean
  summarizing?: boolean
}

/** What a summary is written from. */
export interface SummaryOrder extends SessionMaterial {
  /** Says who pays; it may throw. */
  envOf(): Variables | undefined
}

/** By then the next turn has begun if something had it ready: words held, or a run's next step. */
const REST_MS = 3000

interface PipelineDeps {
  engine: DigestEngine
  queue: JobQueue
  catchupQueue: JobQueue
  /** Off: the user wants neither summaries nor pages. */
  aiDigest: boolean
  theme(): Theme
  now(): Date
  onUpdate(sessionId: string, update: DigestUpdate): void
}

interface PageJob {
  stop: AbortController
  ended: Promise<unknown>
}

/**
 * Card summaries and spec pages. Of each kind only a session's newest run counts: the one before is
 * called off and says nothing more.
 */
export class DigestPipeline {
  /** Turns that ended a moment ago. */
  private readonly resting = new Map<string, NodeJS.Timeout>()
  private readonly summaries = new Map<string, AbortController>()
  private readonly pages = new Map<string, PageJob>()
  private readonly ending = new Set<Promise<unknown>>()
  /**
   * For each account, how its summaries failed since the last one that succeeded: a spent limit fails
   * them all, while those of another account go on.
   */
  private readonly told = new Map<string, Set<string>>()
  private closed = false

  constructor(private readonly deps: PipelineDeps) {}

  /**
   * At the end of a turn. `order` is asked once the session has rested for a moment, and answers null
   * when nobody would see a summary. Nobody waits for it, and it tells its own failures.
   */
  runCardSummary(sessionId: string, order: () => SummaryOrder | null): void {
    if (this.closed) return
    clearTimeout(this.resting.get(sessionId))
    const begin = () => {
      this.resting.delete(sessionId)
      this.beginSummary(sessionId, this.deps.aiDigest ? order() : null)
    }
    this.resting.set(sessionId, setTimeout(begin, REST_MS).unref())
  }

  private beginSummary(sessionId: string, order: SummaryOrder | null): void {
    if (!order) {
      this.tell(sessionId, { statusLine: '' })
      return
    }
    this.summaries.get(sessionId)?.abort()
    const run = new AbortController()
    this.summaries.set(sessionId, run)
    this.tell(sessionId, { statusLine: t.digest.formatting, summarizing: true })
    void this.track(this.summary(sessionId, order, run))
  }

  private async summary(
    sessionId: string,
    order: SummaryOrder,
    run: AbortController,
  ): Promise<void> {
    const { engine, queue } = this.deps
    const { signal } = run
    let account = ''
    let update: Partial<DigestUpdate>
    try {
      const env = order.envOf()
      account = JSON.stringify(env ?? {})
      const checklist = await queue.run(() => summarize(engine, order, { env, signal }), signal)
      this.told.delete(account)
      update = { statusLine: '', checklist }
    } catch (error) {
      if (signal.aborted) return
      this.tellOnce(account, t.digest.summaryFailed(messageOf(error)), error)
      update = { statusLine: t.digest.formattingFailed }
    }
    if (signal.aborted) return
    this.summaries.delete(sessionId)
    this.tell(sessionId, { ...update, summarizing: false })
  }

  /**
   * Has a spec page written from what `collect` gathers. Answers the saved page, or why there is
   * none, which the user has been told; null when it was called off. Never rejects.
   */
  async makePage(
    sessionId: string,
    collect: () => Promise<PageOrder>,
  ): Promise<CatchupEntry | Refusal | null> {
    if (this.closed) return null
    if (!this.deps.aiDigest) return skipped('aiDisabled')
    void this.abortCatchup(sessionId)
    const stop = new AbortController()
    const job: PageJob = { stop, ended: Promise.resolve() }
    this.pages.set(sessionId, job)
    this.tell(sessionId, {})
    const page = this.track(this.page(sessionId, collect, stop.signal))
    job.ended = page
    return page
  }

  private async page(
    sessionId: string,
    collect: () => Promise<PageOrder>,
    signal: AbortSignal,
  ): Promise<CatchupEntry | Refusal | null> {
    const made = await this.made(collect, signal)
    if (signal.aborted) return null
    this.pages.delete(sessionId)
    this.tell(sessionId, {})
    return made
  }

  /** Nobody asks for the answer of an aborted run. */
  private async made(
    collect: () => Promise<PageOrder>,
    signal: AbortSignal,
  ): Promise<CatchupEntry | Refusal> {
    const { engine, catchupQueue, theme, now } = this.deps
    const failed = (tell: (reason: string) => string, error: unknown) => {
      const reason = messageOf(error)
      if (!signal.aborted) toasts.show(tell(reason), error)
      return refuse(reason)
    }
    let order: PageOrder
    try {
      order = await collect()
    } catch (error) {
      return failed(t.digest.materialFailed, error)
    }
    if (order.material === '') return skipped('noBody')

    let body: string
    try {
      body = await catchupQueue.run(() => writePage(engine, order, signal), signal)
      signal.throwIfAborted()
    } catch (error) {
      if (!(error instanceof NotShaped)) return failed(t.digest.catchupFailed, error)
      const { notShaped } = t.digest
      if (!signal.aborted) toasts.show(notShaped, error.message)
      return refuse(notShaped)
    }

    const file = pageName(now())
    const title = headingOf(body) || t.digest.defaultTitle
    try {
      await savePage(order.worktreePath, file, renderCatchupHtml(title, body, theme()))
    } catch (error) {
      // Undelivered: the session would be told to read a page that isn't there.
      return failed(t.digest.saveFailed, error)
    }
    return { file, kind: 'spec', title, intent: t.prompt.specIntent }
  }

  /**
   * Calls the session's page off without a word. Settles when nothing of it works in the worktree
   * any more.
   */
  async abortCatchup(sessionId: string): Promise<void> {
    const job = this.pages.get(sessionId)
    if (!job) return
    this.pages.delete(sessionId)
    job.stop.abort()
    this.tell(sessionId, {})
    await job.ended
  }

  /** The session is gone: nothing more is told of it. */
  discard(sessionId: string): void {
    clearTimeout(this.resting.get(sessionId))
    this.resting.delete(sessionId)
    this.summaries.get(sessionId)?.abort()
    this.summaries.delete(sessionId)
    void this.abortCatchup(sessionId)
  }

  /** The application ends. Settles when no run is left. */
  async close(): Promise<void> {
    this.closed = true
    for (const timer of this.resting.values()) clearTimeout(timer)
    for (const run of this.summaries.values()) run.abort()
    for (const { stop } of this.pages.values()) stop.abort()
    await Promise.all(this.ending)
  }

  private tellOnce(account: string, text: string, cause: unknown): void {
    const told = this.told.get(account) ?? new Set()
    if (!told.has(text)) toasts.show(text, cause)
    this.told.set(account, told.add(text))
  }

  private tell(sessionId: string, update: Partial<DigestUpdate>): void {
    if (this.closed) return
    this.deps.onUpdate(sessionId, { ...update, formatting: this.pages.has(sessionId) })
  }

  private track<T>(work: Promise<T>): Promise<T | null> {
    const run = work
      .catch(error => {
        console.error('A summary or a page broke off', error)
        return null
      })
      .finally(() => this.ending.delete(run))
    this.ending.add(run)
    return run
  }
}

function skipped(why: keyof typeof t.digest.specSkipped): Refusal {
  const reason = t.digest.specSkipped[why]
  toasts.show(reason)
  return refuse(reason)
}
