import type { Overlap, OverlapPeer } from '../../shared/concierge/overlap'
import type { TurnEnd } from '../../shared/session/turn-end'
import type { WorktreeManager } from '../git/worktree-manager'
import type { SessionRuntime } from '../session/runtime'

interface OverlapDeps {
  sessions(): SessionRuntime[]
  /** Its answers are null when it can't tell. */
  worktrees: Pick<WorktreeManager, 'changedFiles' | 'conflicts' | 'baseAdvanced' | 'defaultBranch'>
  /** Once for each conflict; again only after the two had stopped conflicting. */
  onConflict(finder: SessionRuntime, other: SessionRuntime, files: string[]): void
  publish(): void
}

/** What a session changed, as its last turn left it. */
interface Changes {
  /** The branch that they are meant for, also when the session only said "the default one". */
  target: string | null
  files: ReadonlySet<string>
  base: string[]
  /** By the other session's id. Each pair stands with both. */
  shared: Map<string, Shared>
}

type Shared = Pick<OverlapPeer, 'files' | 'conflict'>

/** Knows which sessions change the same files. A session counts from its first turn since the start. */
export class OverlapBook {
  private readonly known = new Map<string, Changes>()
  /** The newest look at each session: an older one has nothing to say any more. */
  private readonly looks = new Map<string, symbol>()
  private readonly told = new Set<string>()

  constructor(private readonly deps: OverlapDeps) {}

  /** Asked for every card at every publication. */
  of(sessionId: string, headingOf: (sessionId: string) => string): Overlap | null {
    const changes = this.known.get(sessionId)
    if (!changes || (changes.base.length === 0 && changes.shared.size === 0)) return null
    const peers = [...changes.shared].map(([id, shared]) => ({
      sessionId: id,
      heading: headingOf(id),
      ...shared,
    }))
    peers.sort((a, b) => Number(b.conflict) - Number(a.conflict) || b.files.length - a.files.length)
    return { peers, base: changes.base }
  }

  /** Never rejects, and nobody has to wait for it. */
  async onTurnEnded(session: SessionRuntime, { empty }: TurnEnd): Promise<void> {
    if (empty) return
    await this.look(session).catch(error => {
      console.warn(`Could not compare the changes of session ${session.record.id}`, error)
    })
  }

  forget(sessionId: string): void {
    this.looks.delete(sessionId)
    for (const pair of this.told) if (pair.split(' ').includes(sessionId)) this.told.delete(pair)
    if (this.drop(sessionId)) this.deps.publish()
  }

  private async look(session: SessionRuntime): Promise<void> {
    const { worktrees } = this.deps
    const { record } = session
    const { repoPath, worktreePath, baseBranch } = record
    // Git would answer for the main clone.
    if (worktreePath === null) return
    const look = Symbol(record.id)
    this.looks.set(record.id, look)
    const isNewest = () => this.looks.get(record.id) === look

    const changed = await worktrees.changedFiles(repoPath, worktreePath, record)
    const target = changed?.length
      ? (baseBranch ?? (await worktrees.defaultBranch(repoPath)))
      : null
    const advanced = target === null ? null : await worktrees.baseAdvanced(worktreePath, target)
    if (!isNewest()) return
    if (changed === null) {
      if (this.drop(record.id)) this.deps.publish()
      return
    }
    const files = new Set(changed)
    const before = this.known.get(record.id)
    const base = (advanced ?? before?.base ?? []).filter(file => files.has(file))
    const changes: Changes = {
      target: target ?? before?.target ?? null,
      files,
      base,
      shared: before?.shared ?? new Map(),
    }
    this.known.set(record.id, changes)
    let isNew = String(before?.base ?? []) !== String(base)
    for (const peer of this.deps.sessions()) {
      isNew = (await this.compare(session, peer)) || isNew
      if (!isNewest()) break
    }
    if (isNew) this.deps.publish()
  }

  /** Answers whether anything is different now. */
  private async compare(session: SessionRuntime, peer: SessionRuntime): Promise<boolean> {
    const [a, b] = [session.record, peer.record]
    if (a.id === b.id || a.repoPath !== b.repoPath) return false
    const files = this.sharedFiles(a.id, b.id)
    if (files.length === 0 || !a.worktreePath || !b.worktreePath) {
      return this.note(a.id, b.id, null)
    }
    const seen = [this.known.get(a.id), this.known.get(b.id)]
    const { worktrees } = this.deps
    const conflict = await worktrees.conflicts(a.repoPath, a.worktreePath, b.worktreePath)
    // One of them has moved on, and its own look answers for the pair.
    if (seen[0] !== this.known.get(a.id) || seen[1] !== this.known.get(b.id)) return false
    // One that git was sure of stands until it is sure of the opposite.
    const known = this.known.get(a.id)?.shared.get(b.id)?.conflict || null
    const changed = this.note(a.id, b.id, { files, conflict: conflict ?? known })
    const pair = pairOf(a.id, b.id)
    if (conflict === false) this.told.delete(pair)
    if (conflict && !this.told.has(pair)) {
      this.told.add(pair)
      this.deps.onConflict(session, peer, files)
    }
    return changed
  }

  private sharedFiles(a: string, b: string): string[] {
    const [ours, theirs] = [this.known.get(a), this.known.get(b)]
    if (!ours || !theirs || ours.target !== theirs.target) return []
    return [...ours.files].filter(file => theirs.files.has(file))
  }

  private note(a: string, b: string, shared: Shared | null): boolean {
    const [ours, theirs] = [this.known.get(a)?.shared, this.known.get(b)?.shared]
    const before = ours?.get(b)
    if (shared === null) {
      this.told.delete(pairOf(a, b))
      ours?.delete(b)
      theirs?.delete(a)
      return before !== undefined
    }
    ours?.set(b, shared)
    theirs?.set(a, shared)
    return before?.conflict !== shared.conflict || String(before.files) !== String(shared.files)
  }

  /** Answers whether anything was shown of it. */
  private drop(sessionId: string): boolean {
    const changes = this.known.get(sessionId)
    this.known.delete(sessionId)
    for (const id of changes?.shared.keys() ?? []) this.known.get(id)?.shared.delete(sessionId)
    return changes !== undefined && changes.shared.size + changes.base.length > 0
  }
}

function pairOf(a: string, b: string): string {
  return [a, b].sort().join(' ')
}
