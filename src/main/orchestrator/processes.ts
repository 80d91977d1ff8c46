import type { Account } from '../../shared/accounts/accounts'
import { t } from '../../shared/i18n'
import { type ActionResult, messageOf, refuse } from '../../shared/result'
import type { SessionRecord } from '../../shared/session/record'
import { INSTALL_CLAUDE } from '../../shared/shell/install'
import { LastingDriver } from '../driver/lasting-driver'
import type { ClaudeDriver, SpawnOptions } from '../driver/types'
import type { StartKind } from '../session/lifecycle-book'
import type { SessionRuntime } from '../session/runtime'
import { hostNoteFor } from './host-note'
import type { Orchestrator } from './orchestrator'

/** One of `claude`'s, and whether its file was found. */
export interface Conversation {
  id: string
  found: boolean
}

/**
 * The one rule of starts: `starting` is set before the first wait, `mayStart` is asked after every
 * wait, and nothing waits between the last question and `start`. So no session gets two processes,
 * and none that is being removed gets one.
 */
export class Processes {
  private readonly underWay = new Map<SessionRuntime, Promise<ActionResult>>()
  private drivers: { session: SessionRuntime; driver: ClaudeDriver; branch: boolean }[] = []
  private closed = false

  constructor(private readonly hub: Orchestrator) {}

  /** Runs one start of a session, with all that comes before its process. */
  starting(session: SessionRuntime, work: () => Promise<ActionResult>): Promise<ActionResult> {
    if (session.starting) return Promise.reject(new Error(t.session.starting))
    session.starting = true
    const { loginShell } = this.hub.deps
    // Only the first one is needed to start.
    const run = loginShell
      .seek('claude')
      .then(found => {
        // Quitting cuts the wait for an update short, and says nothing about whether it is installed.
        if (!found && !this.closed) throw new Error(t.session.noClaude(INSTALL_CLAUDE))
        void loginShell.seek('gh')
        return work()
      })
      .finally(() => {
        session.starting = false
        this.underWay.delete(session)
      })
    this.underWay.set(session, run)
    return run
  }

  mayStart(session: SessionRuntime): boolean {
    return !this.closed && !session.disposed
  }

  /** Whether a written line still reaches the process. One that was stopped takes a moment to end. */
  isRunning({ driver }: SessionRuntime): boolean {
    return driver?.listening === true
  }

  /**
   * Which account a session starts on, and whether it may. A new one belongs where its repository's
   * last one ran. Ask again right before the start: the user may have chosen another meanwhile.
   * `picked`: the one that the repository gets with this start.
   */
  accountFor(
    { repoPath, accountId }: Pick<SessionRecord, 'repoPath' | 'accountId'>,
    picked: string | null = null,
  ) {
    const { registry, deps } = this.hub
    if (picked !== null) return deps.accounts.forFirstStart(repoPath, picked)
    const ran = registry
      .all()
      .map(({ record }) => record)
      .filter(record => record.repoPath === repoPath && record.accountId !== null)
      .sort((a, b) => a.updatedAt.localeCompare(b.updatedAt))
    return deps.accounts.forStart(repoPath, accountId ?? ran.at(-1)?.accountId ?? null)
  }

  /** The session's own process. `conversation`: null begins a new one. */
  start(
    session: SessionRuntime,
    account: Account,
    how: StartKind,
    conversation: Conversation | null,
  ): void {
    const { githubEnv, browserEnv, direnvEnv, teamEnv, record } = session
    const env = { account, githubEnv, browserEnv, direnvEnv, teamEnv }
    const process = this.create(session, env, false)
    const input = {
      cwd: record.worktreePath ?? record.repoPath,
      resumeSessionId: conversation?.id ?? null,
      model: this.hub.models.requestedFor(session),
      appendSystemPrompt: hostNoteFor(this.hub, session),
    }
    // For everybody else, the process of a session that rested has never ended.
    if (session.driver instanceof LastingDriver && session.driver.goOn(process, input)) return
    const driver = new LastingDriver(process, () => this.wake(session))
    session.driver = driver
    driver.start(input, this.hub.events.driverCallbacks(session, driver))
    this.hub.lifecycle.started(session, how)
  }

  private wake(session: SessionRuntime): Promise<ActionResult> {
    return this.starting(session, () => this.hub.resuming.goOn(session))
  }

  /** For a branch of the session: it must not act with the session's rights. */
  createBranch(session: SessionRuntime): ClaudeDriver {
    // It was asked for before the application ended, and would outlive it.
    if (this.closed) throw new Error(t.session.startFailedPlain)
    const { githubEnv, browserEnv, direnvEnv, record } = session
    const account = this.hub.payerOf(record)
    return this.create(session, { account, githubEnv, browserEnv, direnvEnv }, true)
  }

  /** Ends the process to start another: what it still reports is nobody's business. */
  letGo(session: SessionRuntime): void {
    const { driver } = session
    session.driver = null
    if (!driver?.running) return
    if (session.openTurn.unended) {
      session.recordEvent({ kind: 'notice', text: t.chat.turnAborted, ended: true })
    }
    session.noteUnsent(driver.unheard)
    driver.stop()
    this.hub.lifecycle.folded(session)
    // The turn that its run waits for ended with the process.
    this.hub.features.runs.noteLost(session.record.id, t.session.exited)
  }

  /**
   * Ends a `claude` that doesn't hear that it is to stop, and its turn. The next words start another in
   * its conversation. False when there is none to end.
   */
  putDown(session: SessionRuntime): boolean {
    const { driver, record } = session
    if (this.closed || !(driver instanceof LastingDriver) || !driver.process) return false
    const { events, lifecycle } = this.hub
    const { unheard } = driver
    driver.putDown()
    lifecycle.putDown(session)
    session.noteUnsent(unheard)
    events.onEvent(session, {
      kind: 'result',
      subtype: 'error_during_execution',
      isError: true,
      sessionId: record.claudeSessionId ?? '',
      durationMs: 0,
      totalCostUsd: null,
      numTurns: null,
    })
    return true
  }

  /** How the start under way has ended. Never rejects. */
  async startSettled(session: SessionRuntime): Promise<ActionResult> {
    const ended = this.underWay.get(session)?.catch(error => refuse(messageOf(error)))
    return (await ended) ?? { ok: true }
  }

  /**
   * Settles when nothing writes into the session's conversation any more. Its branches have their
   * own, and stay open for as long as the user likes.
   */
  async ownGone(session: SessionRuntime): Promise<void> {
    const own = this.driversOf(session).filter(made => !made.branch)
    await Promise.all(own.map(({ driver }) => driver.gone()))
  }

  /** Settles when no process of the session is left, its branches included. */
  async gone(session: SessionRuntime): Promise<void> {
    await Promise.all(this.driversOf(session).map(({ driver }) => driver.gone()))
  }

  /**
   * Settles when no earlier start works at the session's place: one that its removal overtook takes
   * its worktree away again, and the session may be back from the trash by then.
   */
  async earlierStarts(session: SessionRuntime): Promise<void> {
    for (const other of this.underWay.keys()) {
      // In their order, so that no two wait for each other.
      if (other === session) return
      if (other.record.id === session.record.id) await this.startSettled(other)
    }
  }

  /** From here on nothing starts. */
  close(): void {
    this.closed = true
  }

  async allGone(): Promise<void> {
    await Promise.allSettled([...this.underWay.values()])
    await Promise.all(this.drivers.map(({ driver }) => driver.gone()))
  }

  /** By id: a session that came back from the trash is another object. */
  private driversOf({ record }: SessionRuntime) {
    return this.drivers.filter(made => made.session.record.id === record.id)
  }

  private create(session: SessionRuntime, env: SpawnOptions, branch: boolean): ClaudeDriver {
    const driver = this.hub.deps.createDriver(env)
    const running = this.drivers.filter(made => made.driver.running)
    this.drivers = [...running, { session, driver, branch }]
    return driver
  }
}
