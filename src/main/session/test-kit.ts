import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { clearAway } from '../../../test/temporary-folder'
import type { PermissionDecision } from '../../shared/session/permission'
import type { SessionRecord } from '../../shared/session/record'
import type { DesktopNotice } from '../../shared/shell/notification'
import type { ClaudeDriver, ControlOutcome, ControlRequest, DriverHandlers } from '../driver/types'
import { toasts } from '../shell/toast-bus'
import { EventLog } from './event-log'
import { type RegistryDeps, SessionRegistry } from './registry'
import type { SessionRuntime } from './runtime'
import { SessionTransitions } from './transitions'

// What the tests of the session engine share: real logs in a temporary folder, and a driver that
// does as it is told.

export class FakeDriver implements ClaudeDriver {
  running = true
  stopRequested = false
  get listening(): boolean {
    return this.running && !this.stopRequested
  }
  handlers: DriverHandlers | null = null
  readonly sent: string[] = []
  unheard: string[] = []
  get idle(): boolean {
    return this.unheard.length === 0
  }
  readonly decisions: [requestId: string, decision: PermissionDecision][] = []
  readonly requests: ControlRequest[] = []
  /** What the process answers, by the request's subtype; what isn't here isn't known to it. */
  answers: Record<string, unknown> = {}

  start(_input: unknown, handlers: DriverHandlers): void {
    this.handlers = handlers
  }
  send(text: string): void {
    this.sent.push(text)
  }
  respondPermission(requestId: string, decision: PermissionDecision): void {
    this.decisions.push([requestId, decision])
  }
  async request(request: ControlRequest): Promise<ControlOutcome> {
    this.requests.push(request)
    const answer = this.answers[request.subtype]
    return answer
      ? { ok: true, result: answer as Record<string, unknown> }
      : { ok: false, error: 'Unknown request' }
  }
  interrupt(): void {}
  setPermissionMode(): void {}
  stop(): void {
    this.stopRequested = true
  }
  async gone(): Promise<void> {}
}

export function record(id = 's1', more: Partial<SessionRecord> = {}): SessionRecord {
  return {
    id,
    name: `name-${id}`,
    title: null,
    repoPath: '/home/me/acme/api',
    worktreePath: null,
    claudeSessionId: null,
    accountId: null,
    accountDir: null,
    state: 'waiting_input',
    groupId: null,
    conciergeRun: null,
    pending: [],
    concierge: false,
    seenParallel: 0,
    model: null,
    baseBranch: null,
    lastRespondedAt: null,
    createdAt: '2026-12-01T00:00:00.000Z',
    updatedAt: '2026-12-01T00:00:00.000Z',
    ...more,
  }
}

export interface Engine {
  folder: string
  registry: SessionRegistry
  transitions: SessionTransitions
  /** What was pushed to the window and told on the desktop, in order. */
  pushed: unknown[][]
  notices: DesktopNotice[]
  saved: SessionRecord[]
  /** A registered session whose process runs. */
  start(more?: Partial<SessionRecord>): { session: SessionRuntime; driver: FakeDriver }
  dispose(): void
}

export function engine(deps: Partial<RegistryDeps> = {}): Engine {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-session-'))
  const pushed: unknown[][] = []
  const notices: DesktopNotice[] = []
  const saved: SessionRecord[] = []
  const registry = new SessionRegistry({
    store: { upsert: async row => saved.push(structuredClone(row)) },
    logFor: id => new EventLog(join(folder, id, 'events.jsonl'), folder),
    push: (...args: unknown[]) => {
      pushed.push(structuredClone(args))
    },
    groupNameOf: () => null,
    modelLabel: () => null,
    accountLabel: () => null,
    ...deps,
  })
  return {
    folder,
    registry,
    transitions: new SessionTransitions(registry, { notify: notice => notices.push(notice) }),
    pushed,
    notices,
    saved,
    start(more = {}) {
      const session = registry.register(record('s1', more))
      const driver = new FakeDriver()
      session.driver = driver
      return { session, driver }
    },
    dispose: () => clearAway(folder),
  }
}

/** The toasts raised from now on. */
export function collectToasts(): string[] {
  const texts: string[] = []
  toasts.connect(text => texts.push(text))
  toasts.ready()
  return texts
}
