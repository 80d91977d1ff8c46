import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { t } from '../../shared/i18n'
import {
  type InstructionsHistoryEntry,
  noOriginView,
  PREMISE_RULE,
  type RepoInstructionsView,
  safeKeyPath,
} from '../../shared/instructions/repo-instructions'
import { asList } from '../../shared/read'
import { messageOf, type Refusal, refuse } from '../../shared/result'
import type { SessionEvent } from '../../shared/session/events'
import { shortId } from '../../shared/session/heading'
import type { CommandReply } from '../../shared/team/command-reply'
import type { OriginReader } from '../git/origin-reader'
import { absorbLegacy } from './absorb-legacy'
import { boxOf, copyToBox, foreign } from './box-copy'
import { commitAll, commitChange, diffOf, hasHistory, historyOf } from './instructions-history'
import { OrganizeStates, readJson, writeJson } from './organize-states'
import { type Organize, Organizer } from './organizer'
import { appendText, claudeMdOf, readRule, readSource, readText } from './source'
import { READS, WRITES } from './verbs'

interface RepoInstructionsDeps {
  /** Holds a folder for each origin. */
  dir: string
  worktreesRoot: string
  originKeyOf: OriginReader
  /** Every registered session, stopped ones included. */
  sessions(): { repoPath: string; worktreePath: string | null }[]
  /** Tells the user. */
  warn(text: string): void
  /** Records in the session's conversation. */
  toSession?(sessionId: string, event: SessionEvent): void
  /** What the session is called; empty when it has no name yet. */
  labelOf?(sessionId: string): string
}

/**
 * The CLAUDE.md and the rules that the application keeps for each repository, and their copies
 * beside the worktrees, where every session reads them. None of its operations stops a start.
 */
export class RepoInstructionsBook {
  private chain: Promise<unknown> = Promise.resolve()
  private readonly warned = new Set<string>()

  private readonly organizer: Organizer

  constructor(private readonly deps: RepoInstructionsDeps) {
    this.organizer = new Organizer({
      keys: () => this.keys(),
      sourceOf: key => this.sourceOf(key),
      states: () => this.organizeStates(),
      serial: work => this.serial(work),
      remirror: key => this.remirror(key),
      warn: deps.warn,
    })
  }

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

  /** What the product is for; empty without a premise. */
  async premiseOf(repoPath: string): Promise<string> {
    const folder = await this.dirOf(repoPath)
    return (folder && (await readRule(folder, PREMISE_RULE))?.body) ?? ''
  }

  // The `vantrel` command

  /** Answers one call of a session's. `body` is its standard input. */
  async command(
    repoPath: string,
    verb: string,
    sub: string,
    args: string,
    body: string,
    sessionId = '',
  ): Promise<CommandReply> {
    const { cmd, noOrigin } = t.instructions
    const key = await this.deps.originKeyOf(repoPath)
    const folder = this.sourceOf(key)
    if (key === null || folder === null) return { ok: false, text: noOrigin }
    const call = { folder, words: args.split(/\s+/).filter(Boolean), body: body.trim() }
    const read = READS.get(`${verb} ${sub}`)
    if (read) return read(call)
    const decide = WRITES.get(`${verb} ${sub}`)
    if (!decide) return { ok: false, text: `${cmd.unknown(verb, sub)}\n${cmd.usage}` }
    return this.serial(async () => {
      const edit = await decide(call)
      if ('ok' in edit) return edit
      const log = this.logLine(edit.log, sessionId)
      const written = await this.write(key, folder, log, () => edit.apply(log))
      if (!written.ok) return { ok: false, text: written.reason }
      const { reply, change } = written.done
      if (change)
        this.deps.toSession?.(sessionId, { kind: 'instructions_changed', repo: key, change })
      return { ok: true, text: reply }
    })
  }

  /** For work that is in the chain already. */
  private async write<T>(
    key: string,
    folder: string,
    message: string,
    change: () => Promise<T>,
  ): Promise<{ ok: true; done: T } | Refusal> {
    const written = await commitChange(folder, message, change).then(
      done => ({ ok: true as const, done }),
      error => refuse(t.instructions.saveFailed(messageOf(error))),
    )
    if (written.ok) await this.remirror(key)
    return written
  }

  /** The history says who it was. */
  private logLine(what: string, sessionId: string): string {
    if (sessionId === '') return what
    const label = this.deps.labelOf?.(sessionId)
    return `${what} — ${label ? `${label} ` : ''}(${shortId(sessionId)})`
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
      await states.save(key, 'pending')
      await commitAll(folder, t.instructions.log.baseline)
    }
    await absorbLegacy(folder)
    await this.remirror(key)
  }

  /**
   * Has `claude` tidy up what the upgrade found, once for each repository. Nobody waits for it. Once
   * `ending` is aborted, the rest is left to the next start.
   */
  organizeAll(organize: Organize, ending?: AbortSignal): Promise<void> {
    return this.organizer.organizeAll(organize, ending)
  }

  private organizeStates(): Promise<OrganizeStates> {
    return OrganizeStates.read(join(this.deps.dir, '.organized.json'), this.deps.warn)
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

  /** Settles once nothing is being written. The end of the application waits for it. */
  async settled(): Promise<void> {
    await this.chain
  }
}

async function readDirs(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return entries.filter(it => it.isDirectory()).map(it => it.name)
}
