import type { Push } from '../../shared/api-spec'
import type { BriefMark, BriefState, BriefView } from '../../shared/brief'
import { t } from '../../shared/i18n'
import { repoLabel } from '../../shared/repos'
import type { Variables } from '../driver/types'
import type { SessionRuntime } from '../session/runtime'
import { toasts } from '../shell/toast-bus'
import type { BriefSpawner } from '../side-runs/brief-spawner'
import { briefMaterials, isEnoughForBrief } from './brief-prompt'
import { Explainer } from './explainer'

interface BriefBookDeps {
  spawn: BriefSpawner
  /** The session is still there, and the application isn't ending. */
  mayStart(session: SessionRuntime): boolean
  /** Null for a session that no manager leads. */
  assignmentOf(session: SessionRuntime): string | null
  /** Of the account that pays. */
  envOf(session: SessionRuntime): Variables | undefined
  push: Push
  publish(): void
}

/** What is explained of one session, by the question's request id. */
interface Explained {
  explainers: Map<string, Explainer>
  /** These still read the history. */
  starts: Map<string, Promise<BriefView | null>>
}

/**
 * Explains the questions that sessions ask: how it came to them, and what each choice brings. The
 * writing begins with the question, so that the user needn't wait for it.
 */
export class BriefBook {
  private readonly sessions = new Map<string, Explained>()

  constructor(private readonly deps: BriefBookDeps) {}

  /**
   * Explains a question, unless that is done or under way, and answers what there is of it. It tells
   * its own failure and never rejects.
   */
  async start(session: SessionRuntime, requestId: string): Promise<BriefView | null> {
    const { id } = session.record
    const known = this.view(id, requestId)
    const done = known !== null && known.state !== 'failed'
    if (done || !this.isAsked(session, requestId)) return known
    const explained = this.sessions.get(id) ?? { explainers: new Map(), starts: new Map() }
    this.sessions.set(id, explained)
    const { starts } = explained
    const start =
      starts.get(requestId) ??
      this.write(session, requestId, explained)
        .catch(error => {
          // The history of a session that goes ends under its reader.
          if (this.sessions.get(id) === explained) toasts.show(t.chat.brief.startFailed, error)
        })
        .then(() => {
          starts.delete(requestId)
          if (this.sessions.get(id) === explained) this.deps.publish()
          return this.view(id, requestId)
        })
    starts.set(requestId, start)
    return start
  }

  /** What the user asks back about one question of a card that is explained. */
  ask(sessionId: string, requestId: string, index: number, text: string): void {
    this.sessions.get(sessionId)?.explainers.get(requestId)?.ask(index, text)
  }

  view(sessionId: string, requestId: string): BriefView | null {
    return this.sessions.get(sessionId)?.explainers.get(requestId)?.view ?? null
  }

  /** For the newest question that waits for the user. */
  cardOf(session: SessionRuntime): BriefMark | null {
    const explained = this.sessions.get(session.record.id)
    if (!explained) return null
    const { explainers, starts } = explained
    const requestId = session.openRequests.findLast(id => starts.has(id) || explainers.has(id))
    if (requestId === undefined) return null
    const view = starts.has(requestId) ? null : explainers.get(requestId)?.view
    return { requestId, state: view?.state ?? 'making' }
  }

  /** Ends all that is being written for a session. Nothing of it is told afterwards. */
  drop(sessionId: string): void {
    const { explainers } = this.sessions.get(sessionId) ?? {}
    this.sessions.delete(sessionId)
    for (const explainer of explainers?.values() ?? []) explainer.stop()
  }

  private async write(
    session: SessionRuntime,
    requestId: string,
    explained: Explained,
  ): Promise<void> {
    const { spawn, envOf, push, publish } = this.deps
    const { id, repoPath } = session.record
    const events = await session.latestEvents(isEnoughForBrief)
    if (this.sessions.get(id) !== explained || !this.isAsked(session, requestId)) return

    const questions = session.pendingQuestionsFor(requestId)
    let shown: BriefState = 'making'
    const explainer = new Explainer(requestId, questions, {
      spawn,
      env: envOf(session),
      onChange(view) {
        push('onBrief', id, view)
        if (view.state !== shown) publish()
        shown = view.state
      },
    })
    explained.explainers.get(requestId)?.stop()
    explained.explainers.set(requestId, explainer)
    push('onBrief', id, explainer.view)
    const assignment = this.deps.assignmentOf(session)
    explainer.write(briefMaterials(repoLabel(repoPath), events, questions, assignment))
  }

  /** The session may have gone, or the question been answered. */
  private isAsked(session: SessionRuntime, requestId: string): boolean {
    return this.deps.mayStart(session) && session.pendingQuestionsFor(requestId).length > 0
  }
}
