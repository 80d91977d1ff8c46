import { t } from '../../shared/i18n'
import { parseApplied, parseModels, shortModel } from '../../shared/session/control-replies'
import type {
  AppliedSettings,
  ControlResult,
  ModelChoice,
  ModelList,
} from '../../shared/session/models'
import type { SessionRegistry } from './registry'
import type { SessionRuntime } from './runtime'

interface ModelDeps {
  /** For sessions whose user chose none. */
  defaultModel: string | null
  /** The list as it was last known. */
  initial: ModelChoice[]
  persistModels(models: ModelChoice[]): unknown
}

/** Which model a session runs or will run, and how its card names it. */
export class ModelBook {
  /** One for all sessions: it depends on the account, not on the folder. */
  private models: ModelChoice[]
  /** For versions of `claude` that have no request for the list. It says less of each model. */
  private introduced: ModelChoice[] = []

  constructor(
    private readonly registry: SessionRegistry,
    private readonly deps: ModelDeps,
  ) {
    this.models = deps.initial
  }

  /** `answer`: what a process told when it was first spoken to. */
  noteIntroduction(answer: unknown): void {
    const models = parseModels(answer)
    if (models.length > 0) this.introduced = models
  }

  cached(): ModelChoice[] {
    return this.models
  }

  /** What every start and resume of the session asks for. */
  requestedFor({ record }: SessionRuntime): string | null {
    return record.model || this.deps.defaultModel || null
  }

  /** What branches off a session, or writes about it, runs on the session's own model. */
  catchupModelFor(session: SessionRuntime): string | null {
    return session.model ?? this.requestedFor(session)
  }

  labelFor(session: SessionRuntime): string | null {
    if (session.model !== null) return shortModel(session.model)
    const requested = this.requestedFor(session)
    // The full name from the start: the card would seem to change its model with the first turn.
    const known = this.models.find(model => model.value === requested)
    return known?.resolved || requested
  }

  async list(sessionId: string): Promise<ModelList> {
    const outcome = await this.registry.control(sessionId, { subtype: 'list_models' })
    const listed = outcome.ok ? parseModels(outcome.result) : []
    const runs = this.registry.get(sessionId)?.driver?.running
    const models = listed.length === 0 && runs ? this.introduced : listed
    if (models.length === 0) {
      return { models, error: outcome.ok ? t.session.model.listFailed : outcome.error }
    }
    this.models = models
    this.deps.persistModels(models)
    return { models, error: null }
  }

  async applied(sessionId: string): Promise<AppliedSettings> {
    const outcome = await this.registry.control(sessionId, { subtype: 'get_settings' })
    return outcome.ok ? parseApplied(outcome.result) : {}
  }

  /** Without a process the choice is only stored, for the next start. */
  async set(sessionId: string, value: string, label: string): Promise<ControlResult> {
    const request = { subtype: 'set_model', model: value }
    const outcome = await this.registry.control(sessionId, request, { urgent: true })
    const session = this.registry.get(sessionId)
    if (!session) return { ok: false, error: t.session.notFound }
    const { driver, record } = session
    const running = driver?.running ?? false
    if (!outcome.ok && running) driver?.send(`/model ${value}`)
    record.model = value
    void this.registry.save(record)
    if (record.state !== 'pending') {
      const { changedNextOpen, changedNextTurn, sentAsText } = t.session.model
      const changed = outcome.ok ? changedNextTurn(label) : sentAsText(value)
      // Should the answers change from here on, the conversation shows why.
      session.recordEvent({ kind: 'notice', text: running ? changed : changedNextOpen(label) })
    }
    this.registry.refresh(session)
    return { ok: true, error: null }
  }

  /** There is no request for it, only the command, whose answer shows up in the conversation. */
  async setEffort(sessionId: string, level: string): Promise<ControlResult> {
    const session = this.registry.get(sessionId)
    if (!session?.driver?.running) return { ok: false, error: t.session.notRunning }
    session.driver.send(`/effort ${level}`)
    session.recordEvent({ kind: 'notice', text: t.session.model.effortSent(level) })
    this.registry.refresh(session)
    return { ok: true, error: null }
  }
}
