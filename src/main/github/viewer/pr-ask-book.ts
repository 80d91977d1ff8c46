import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import type { Push } from '../../../shared/api-spec'
import type { Partly } from '../../../shared/brief'
import type { GithubRef } from '../../../shared/github/github-view'
import type { PrAskTurn, PrAskView } from '../../../shared/github/pr-ask'
import {
  advancePhases,
  type PrBrief,
  prBriefKey,
  type WritePhase,
} from '../../../shared/github/pr-brief'
import type { PrHead } from '../../../shared/github/pr-shots'
import { t } from '../../../shared/i18n'
import type { BriefSpawner } from '../../side-runs/brief-spawner'
import type { SideProcess } from '../../side-runs/side-process'
import type { Answerer } from './answerer'
import { ForkAnswerer } from './fork-answerer'
import { FreshAnswerer } from './fresh-answerer'
import { prAskPrompt } from './pr-ask-prompt'
import { prBriefMaterials } from './pr-materials'
import type { PrForkSource } from './pr-sessions'
import { headOf, originKeyOfRef, type PrSources } from './pr-sources'

export interface PrAskBookDeps extends PrSources {
  /** The conversation that made it; a copy of one in the trash lies in `scratch`. */
  forkSource(repoKey: string, head: PrHead, scratch: string): Promise<PrForkSource | null>
  /** The page that the user has read. */
  briefOf(ref: GithubRef): Partly<PrBrief> | null
  spawn: BriefSpawner
  scratchDir: string
  push: Push
}

interface Thread {
  view: PrAskView
  answerer: Answerer | null
  run: SideProcess | null
}

/**
 * The user's questions about pull requests, a thread each. Whoever made the change answers, as long as
 * its conversation can be found. Nothing of it is kept beyond the application's end.
 */
export class PrAskBook {
  private readonly threads = new Map<string, Thread>()
  private readonly ending = new Set<Promise<unknown>>()
  private closed = false

  constructor(private readonly deps: PrAskBookDeps) {}

  open(ref: GithubRef): PrAskView {
    const key = prBriefKey(ref)
    return this.threads.get(key)?.view ?? { key, source: null, headOid: '', turns: [] }
  }

  /** One question at a time. Answers once it is taken; the answer itself is pushed. */
  async ask(ref: GithubRef, question: string): Promise<PrAskView> {
    const asked = question.trim()
    const before = this.open(ref)
    if (this.closed || asked === '' || before.turns.at(-1)?.state === 'answering') return before
    const thread = this.threads.get(before.key) ?? { view: before, answerer: null, run: null }
    this.threads.set(before.key, thread)
    this.giveUpLost(thread)
    const phases: WritePhase[] = [thread.answerer ? 'starting' : 'gathering']
    const turn: PrAskTurn = { question: asked, answer: '', state: 'answering', error: null, phases }
    this.show(thread, { turns: [...thread.view.turns, turn] })

    if (!thread.answerer) {
      const picked = await this.untilGone(this.pick(ref))
      const isCurrent = this.isCurrent(thread)
      if ('reason' in picked) {
        if (isCurrent) this.settle(thread, picked.reason)
        return this.open(ref)
      }
      if (!isCurrent) {
        this.letGo(picked.answerer)
        return this.open(ref)
      }
      thread.answerer = picked.answerer
      this.show(thread, { source: picked.answerer.source, headOid: picked.headOid })
    }
    this.start(ref, thread, thread.answerer, asked)
    return thread.view
  }

  /** The next question goes to the conversation as it is then. */
  restart(ref: GithubRef): PrAskView {
    const { key } = this.open(ref)
    const thread = this.threads.get(key)
    if (thread) {
      this.stop(thread)
      this.threads.delete(key)
    }
    const view = this.open(ref)
    this.deps.push('onPrAsk', view)
    return view
  }

  dispose(): void {
    this.closed = true
    const threads = [...this.threads.values()]
    this.threads.clear()
    for (const thread of threads) this.stop(thread)
  }

  /** Settles once no process of an ended thread is left, and no copy of a conversation. */
  async gone(): Promise<void> {
    while (this.ending.size > 0) await Promise.all(this.ending)
  }

  private async pick(
    ref: GithubRef,
  ): Promise<{ answerer: Answerer; headOid: string } | { reason: string }> {
    const { readPr, forkSource, sessionOf, payerOf, spawn } = this.deps
    const reading = await readPr(ref)
    if (!reading.ok) return reading
    const { headOid, pr } = reading
    const repoKey = originKeyOfRef(ref)
    const head = headOf(reading)
    const source = await forkSource(repoKey, head, this.scratchOf(ref))
    if (source) return { answerer: new ForkAnswerer(source), headOid }
    const payer = payerOf(repoKey)
    if (!payer.ok) return payer
    const made = await sessionOf(repoKey, head)
    const materials = prBriefMaterials({ pr, session: made?.session ?? null })
    return { answerer: new FreshAnswerer({ spawn, env: payer.env, materials }), headOid }
  }

  /**
   * `claude` keeps a folder's conversations under its path without the marks in it, so a name alone
   * could stand for two pull requests. And an earlier copy may still be on its way out.
   */
  private scratchOf(ref: GithubRef): string {
    const name = prBriefKey(ref).replaceAll(/[^a-z0-9]+/g, '-')
    return join(this.deps.scratchDir, `${name}-${randomBytes(6).toString('hex')}`)
  }

  private start(ref: GithubRef, thread: Thread, answerer: Answerer, question: string): void {
    const opening = !answerer.begun
    const prompt = prAskPrompt({
      question,
      brief: opening ? this.deps.briefOf(ref) : null,
      inFlight: opening ? answerer.inFlight : null,
    })
    const run = answerer.ask(prompt, {
      onPhase: phase => {
        const { phases } = thread.view.turns.at(-1)!
        const next = advancePhases(phases, phase)
        if (next.length > (phases?.length ?? 0)) this.changeTurn(thread, { phases: next })
      },
      onText: answer => this.changeTurn(thread, { answer }),
      onEnd: error => {
        thread.run = null
        this.giveUpLost(thread)
        this.settle(thread, error)
      },
    })
    const { state } = thread.view.turns.at(-1)!
    if (state === 'answering') thread.run = run
  }

  private giveUpLost(thread: Thread): void {
    const { answerer } = thread
    if (!answerer?.lost) return
    thread.answerer = null
    this.letGo(answerer)
  }

  private stop(thread: Thread): void {
    thread.run?.kill()
    thread.run = null
    this.settle(thread, null, 'failed')
    if (thread.answerer) this.letGo(thread.answerer)
  }

  private letGo(answerer: Answerer): void {
    void this.untilGone(answerer.end()).catch(error => {
      console.warn('Could not end who answered about a pull request', error)
    })
  }

  private untilGone<T>(work: Promise<T>): Promise<T> {
    const settled: Promise<unknown> = work.catch(() => {}).then(() => this.ending.delete(settled))
    this.ending.add(settled)
    return work
  }

  private settle(
    thread: Thread,
    error: string | null,
    state: PrAskTurn['state'] = error === null ? 'done' : 'failed',
  ): void {
    const answer = thread.view.turns.at(-1)?.answer
    const isEmpty = state === 'done' && !answer
    this.changeTurn(thread, {
      state,
      error,
      phases: undefined,
      ...(isEmpty && { answer: t.github.understand.ask.empty }),
    })
  }

  /** Only while it is being answered. */
  private changeTurn(thread: Thread, change: Partial<PrAskTurn>): void {
    const { turns } = thread.view
    const last = turns.at(-1)
    if (last?.state !== 'answering') return
    this.show(thread, { turns: [...turns.slice(0, -1), { ...last, ...change }] })
  }

  private show(thread: Thread, change: Partial<PrAskView>): void {
    thread.view = { ...thread.view, ...change }
    if (this.isCurrent(thread)) this.deps.push('onPrAsk', thread.view)
  }

  private isCurrent(thread: Thread): boolean {
    return this.threads.get(thread.view.key) === thread
  }
}
