import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { t } from '../../shared/i18n'
import {
  type InstructionsHistoryEntry,
  noOriginView,
  type RepoInstructionsView,
  safeKeyPath,
} from '../../shared/instructions/repo-instructions'
import { asList } from '../../shared/read'
import { messageOf } from '../../shared/result'
import type { OriginReader } from '../git/origin-reader'
import { absorbLegacy } from './absorb-legacy'
import { boxOf, copyToBox, foreign } from './box-copy'
import { commitAll, diffOf, hasHistory, historyOf } from './instructions-history'
import {
  type OrganizeState,
  type OrganizeStates,
  readJson,
  readOrganizeStates,
  writeJson,
  writeOrganizeStates,
} from './organize-states'
import { appendText, claudeMdOf, readSource, readText } from './source'

export interface RepoInstructionsDeps {
  /** Holds a folder for each origin. */
  dir: string
  worktreesRoot: string
  originKeyOf: OriginReader
  /** Every registered session, stopped ones included. */
  sessions(): { repoPath: string; worktreePath: string | null }[]
  /** Tells the user. */
  warn(text: string): void
}

/**
 * The CLAUDE.md and the rules that the application keeps for each repository, and their copies
 * beside the worktrees, where every session reads them. None of its operations stops a start.
 */
export class RepoInstructionsBook {
  private chain: Promise<unknown> = Promise.resolve()
  private readonly warned = new Set<string>()

  constructor(private readonly deps: RepoInstructionsDeps) {}

  // Reading

  async view(repoPath: string): Promise<RepoInstructionsView> {
    const key = await this.deps.originKeyOf(repoPath)
    const folder = this.sourceOf(key)
    if (key === null || folder === null) return noOriginView()
    const [source, boxes] = await Promise.all([readSource(folder), this.boxesFor(key)])
    return { key, ...source, blocked: boxes.filter(foreign) }
  }

  async history(repoPath: string): Promise<InstructionsHistoryEntry[]> {
    const folder = await this.dirOf(repoPath)
    return folder === null ? [] : historyOf(folder)
  }

  async diff(repoPath: string, rev: string): Promise<string | null> {
    const folder = await this.dirOf(repoPath)
    return folder === null ? null : diffOf(folder, rev)
  }

  // The copies

  /** Before every start of a session's `claude`. */
  async sync(repoPath: string, worktreePath: string): Promise<void> {
    const box = boxOf(this.deps.worktreesRoot, worktreePath)
    const key = box && (await this.deps.originKeyOf(repoPath))
    if (box && key) await this.serial(() => this.mirror(key, box))
  }

  /** For work that is in the chain already: queued, it would wait for itself. */
  private async remirror(key: string): Promise<void> {
    for (const box of await this.boxesFor(key)) await this.mirror(key, box)
  }

  private async mirror(key: string, box: string): Promise<void> {
    const folder = this.sourceOf(key)
    if (folder === null) return
    if (foreign(box)) return this.warnOnce(box, t.instructions.blocked(box))
    try {
      await copyToBox(box, await readSource(folder))
    } catch (error) {
      this.warnOnce(box, t.instructions.syncFailed(box, messageOf(error)))
    }
  }

  private async boxesFor(key: string): Promise<string[]> {
    const { originKeyOf, sessions, worktreesRoot } = this.deps
    const boxes = new Set<string>()
    for (const { repoPath, worktreePath } of sessions()) {
      const box = boxOf(worktreesRoot, worktreePath)
      if (box && !boxes.has(box) && (await originKeyOf(repoPath)) === key) boxes.add(box)
    }
    return [...boxes]
  }

  private warnOnce(box: string, text: string): void {
    const mark = `${box}\0${text}`
    if (this.warned.has(mark)) return
    this.warned.add(mark)
    this.deps.warn(text)
  }

  // What former versions left

  /**
   * Appends the rules that were once kept for a team to CLAUDE.md, by origin. Their own file stays
   * as it was, so a list remembers what was taken.
   */
  async migrate(legacy: Record<string, string>): Promise<void> {
    const { dir, warn } = this.deps
    const file = join(dir, '.migrated-repo-rules')
    const moved = asList(await readJson(file)).filter(key => typeof key === 'string')
    const before = moved.length
    for (const [key, text] of Object.entries(legacy)) {
      const folder = this.sourceOf(key)
      if (moved.includes(key) || folder === null || text.trim() === '') continue
      try {
        const claudeMd = claudeMdOf(folder)
        const known = (await readText(claudeMd)).includes(text.trim())
        if (!known) await appendText(claudeMd, text)
        moved.push(key)
      } catch (error) {
        warn(t.instructions.migrateFailed(key, messageOf(error)))
      }
    }
    if (moved.length === before) return
    await writeJson(file, moved).catch(error =>
      warn(t.instructions.migrateFailed(moved.join(', '), messageOf(error))),
    )
  }

  /** Each step is chosen by the files that are there: one that was cut off goes on from there. */
  async upgrade(): Promise<void> {
    const states = await this.organizeStates()
    for (const key of await this.keys()) {
      await this.serial(() => this.upgradeOne(key, states)).catch(error =>
        this.deps.warn(t.instructions.upgradeFailed(key, messageOf(error))),
      )
    }
  }

  private async upgradeOne(key: string, states: OrganizeStates): Promise<void> {
    const folder = this.sourceOf(key)
    if (folder === null) return
    if (!hasHistory(folder)) {
      await this.saveOrganizeState(states, key, 'pending')
      await commitAll(folder, t.instructions.log.baseline)
    }
    await absorbLegacy(folder)
    await this.remirror(key)
  }

  private get organizedFile(): string {
    return join(this.deps.dir, '.organized.json')
  }

  private organizeStates(): Promise<OrganizeStates> {
    return readOrganizeStates(this.organizedFile)
  }

  /** Answers whether it was written. The next successful write brings it along otherwise. */
  private async saveOrganizeState(
    states: OrganizeStates,
    key: string,
    state: OrganizeState,
  ): Promise<boolean> {
    states.set(key, state)
    try {
      await writeOrganizeStates(this.organizedFile, states)
      return true
    } catch (error) {
      this.deps.warn(t.instructions.organizeStateFailed(messageOf(error)))
      return false
    }
  }

  // Folders

  /** Every origin that has a folder. */
  private async keys(): Promise<string[]> {
    const { dir } = this.deps
    // A repository may begin with a dot (".github"), an owner doesn't.
    const owners = (await readDirs(dir)).filter(name => !name.startsWith('.'))
    const repos = await Promise.all(owners.map(owner => readDirs(join(dir, owner))))
    return owners
      .flatMap((owner, i) => (repos[i] ?? []).map(repo => `${owner}/${repo}`))
      .filter(key => safeKeyPath(key) !== null)
  }

  private async dirOf(repoPath: string): Promise<string | null> {
    return this.sourceOf(await this.deps.originKeyOf(repoPath))
  }

  private sourceOf(key: string | null): string | null {
    const names = key === null ? null : safeKeyPath(key)
    return names && join(this.deps.dir, ...names)
  }

  /**
   * Every write of instructions, their history and their copies, one after another. A failed one
   * doesn't hold up the next.
   */
  private serial<T>(work: () => Promise<T>): Promise<T> {
    const done = this.chain.then(work)
    this.chain = done.catch(() => {})
    return done
  }
}

async function readDirs(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries.filter(it => it.isDirectory()).map(it => it.name)
}
