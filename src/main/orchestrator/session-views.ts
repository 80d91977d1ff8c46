import type { Carryout, CommitList, DiffText, WorkPlace } from '../../shared/changes'
import type { PrListRow } from '../../shared/github/pull-requests'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { ChatItem } from '../../shared/session/chat-item'
import type { RecordedEvent, SessionEvent } from '../../shared/session/events'
import type { SessionRecord } from '../../shared/session/record'
import { toChatItems } from '../../shared/session/transcript'
import type { WorktreeManager } from '../git/worktree-manager'
import type { SessionPrs } from '../github/session-prs'
import type { SessionRegistry } from '../session/registry'

interface ViewDeps {
  registry: SessionRegistry
  worktrees: WorktreeManager
  sessionPrs: Pick<SessionPrs, 'all'>
  /** What GitHub says of them now. */
  notePrs(sessionId: string, prs: PrListRow[]): void
  /** The history of a session in the trash. */
  trashed(sessionId: string): Promise<SessionEvent[]>
}

/** What the window reads of a session: its history and its changes. */
export class SessionViews {
  constructor(private readonly deps: ViewDeps) {}

  async historyEvents(sessionId: string): Promise<RecordedEvent[]> {
    return this.deps.registry.get(sessionId)?.replayEvents() ?? []
  }

  async history(sessionId: string): Promise<ChatItem[]> {
    const events = await this.historyEvents(sessionId)
    return toChatItems(events.map(({ event }) => event))
  }

  /** Long results are cut there; `toolResult` gives them whole. */
  async screenHistory(sessionId: string): Promise<RecordedEvent[]> {
    return this.deps.registry.get(sessionId)?.screenEvents() ?? []
  }

  async screenHistoryPacked(sessionId: string): Promise<Uint8Array> {
    return this.deps.registry.get(sessionId)?.screenPacked() ?? new TextEncoder().encode('[]')
  }

  /** The last one of that id, which is the one that the conversation shows; also of one in the trash. */
  async toolResult(sessionId: string, toolUseId: string): Promise<string | null> {
    const { registry, trashed } = this.deps
    const events = registry.has(sessionId)
      ? (await this.historyEvents(sessionId)).map(({ event }) => event)
      : await trashed(sessionId)
    for (const event of events.reverse()) {
      if (event.kind === 'tool_result' && event.toolUseId === toolUseId) return event.content
    }
    return null
  }

  async diff(sessionId: string): Promise<DiffText> {
    const at = this.worktreeOf(sessionId)
    return at ? this.deps.worktrees.localDiff(at.worktreePath) : noDiffYet()
  }

  async commitDiff(sessionId: string, sha: string): Promise<DiffText> {
    const at = this.worktreeOf(sessionId)
    if (!at) return noDiffYet()
    return { text: await this.deps.worktrees.commitDiff(at.worktreePath, sha), notice: null }
  }

  async commits(sessionId: string): Promise<CommitList> {
    const at = this.worktreeOf(sessionId)
    if (!at) return { commits: null, notice: t.session.noWorktreeYet }
    const { worktrees } = this.deps
    return worktrees.commits(at.repoPath, at.worktreePath, at)
  }

  /** Null without a worktree. */
  async place(sessionId: string): Promise<WorkPlace | null> {
    const at = this.worktreeOf(sessionId)
    if (!at) return null
    const branch = await this.deps.worktrees.sessionBranch(at.worktreePath, at.name)
    return { folder: at.worktreePath, branch }
  }

  /**
   * Null without a worktree. No pull request and a failed look for one stay apart. `isQuiet`: nobody has
   * asked for it, and some keys want a touch whenever `origin` is asked.
   */
  async carryout(sessionId: string, isQuiet = false): Promise<Carryout | null> {
    const at = this.worktreeOf(sessionId)
    if (!at) return null
    const { worktrees, sessionPrs } = this.deps
    const { repoPath, worktreePath, name } = at
    if (!isQuiet) {
      // It may be silent. What it answers is there at the next look.
      const branch = await worktrees.sessionBranch(worktreePath, name)
      worktrees.notePush(worktreePath, branch).catch(console.warn)
    }
    const [work, listed] = await Promise.all([
      worktrees.carryout(repoPath, worktreePath, at),
      sessionPrs.all(at).then(
        prs => ({ prs, prError: null }),
        error => ({ prs: [], prError: messageOf(error) }),
      ),
    ])
    this.deps.notePrs(sessionId, listed.prs)
    return { ...work, ...listed }
  }

  /**
   * The gate of every look at a session's changes: without a worktree, git would show those of the
   * main clone as the session's own.
   */
  private worktreeOf(sessionId: string): (SessionRecord & { worktreePath: string }) | null {
    const record = this.deps.registry.get(sessionId)?.record
    if (!record) throw new Error(t.session.notFoundId(sessionId))
    const { worktreePath } = record
    return worktreePath === null ? null : { ...record, worktreePath }
  }
}

function noDiffYet(): DiffText {
  return { text: '', notice: t.session.noWorktreeYet }
}
