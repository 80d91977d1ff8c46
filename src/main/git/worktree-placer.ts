import { rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { t } from '../../shared/i18n'
import { shorten } from '../../shared/long-text'
import { messageOf } from '../../shared/result'
import type { GitRun, GitRunner } from './git-runner'
import { endCheckoutsOf } from './orphans'
import type { Remote } from './remote'
import type { SessionBranches } from './session-branches'
import { keepSubmodules, returnSubmodules } from './submodules'
import { type Aside, deleteAside, lockAs, lockOf, moveAside, stateOf } from './worktree-folder'
import { OUR_LOCK, placeWithin, type Registration, sameWorktree } from './worktree-list'
import { IN_REPO_ROOTS, isSamePlace } from './worktree-places'

/** A checkout writes every file of the repository. */
const CHECKOUT_MS = 600_000
/** Of what a hook says, in the conversation. */
const WORDS_MAX = 1000

/** Puts single worktrees into their place and takes them away. Its caller holds the clone's lane. */
export class WorktreePlacer {
  constructor(
    private readonly root: string,
    private readonly branches: SessionBranches,
    private readonly remote: Remote,
    private readonly run: GitRunner,
  ) {}

  /**
   * A failing checkout hook, as without the program that it calls, fails the command although the
   * worktree is whole. The person is told what it said.
   */
  async add(
    repoPath: string,
    path: string,
    args: string[],
  ): Promise<{ whole: true; notices: string[] } | { whole: false; words: string }> {
    const wasFree = (await stateOf(path)) !== 'worktree'
    const add = ['worktree', 'add', '--quiet', ...args]
    const env = await this.remote.env(repoPath)
    const run = await this.run(add, repoPath, { timeoutMs: CHECKOUT_MS, env })
    if (run.code === 0) {
      await this.lock(repoPath, path)
      return { whole: true, notices: [] }
    }
    const words = run.stderr.trim()
    const listed = wasFree && (await this.branches.registration(repoPath, path))
    if (!listed || listed.unfinished || (await stateOf(path)) !== 'worktree') {
      return { whole: false, words }
    }
    await this.lock(repoPath, path)
    return { whole: true, notices: [t.session.worktree.hookFailed(shorten(words, WORDS_MAX))] }
  }

  /**
   * Keeps a worktree from whoever tidies up the clone. Only once it is whole: git marks a checkout that
   * was broken off with a lock of its own.
   */
  async lock(repoPath: string, path: string): Promise<void> {
    try {
      await lockAs(repoPath, path, OUR_LOCK)
    } catch (error) {
      console.warn(`Could not lock the worktree ${path}`, error)
    }
  }

  /**
   * Removes a worktree whatever state it is in. Answers git's words when it can't, which is only
   * when somebody locked it or git won't let go: everything else would fail again on every
   * attempt and make the session impossible to delete. `inside`: the worktrees in it, when they are
   * known.
   */
  async takeAway(repoPath: string, path: string, inside?: Registration[]): Promise<string | null> {
    const lock = await lockOf(repoPath, path)
    if (lock !== null && lock !== OUR_LOCK) return this.removeInPlace(repoPath, path)
    // An end of the application in the middle must not leave half of a worktree at its place: the
    // session is still in the list then, and would take the rest for its work.
    const aside = await moveAside(path)
    const inner = inside ?? (await this.branches.inner(repoPath, path))
    const trees = [path, ...inner.map(tree => tree.path)]
    const putBack = async (failure: string) => {
      await aside?.putBack()
      await this.run(['worktree', 'repair', ...trees], repoPath)
      await this.lock(repoPath, path)
      for (const each of trees) await returnSubmodules(repoPath, each)
      return failure
    }
    for (const each of trees) {
      const failure = await this.keepSubmodules(repoPath, each)
      if (failure !== null) return putBack(failure)
    }
    if (aside === null) {
      for (const each of trees.slice(1)) await this.removeTree(repoPath, each, true)
      return this.removeInPlace(repoPath, path)
    }
    const failure = await this.forget(repoPath, path, trees, aside)
    if (failure !== null) return putBack(failure)
    await deleteAside(dirname(path))
    return null
  }

  /** Has git let go of a worktree that was moved aside, with those inside it. */
  private async forget(
    repoPath: string,
    path: string,
    trees: string[],
    aside: Aside,
  ): Promise<string | null> {
    let inner = trees.slice(1)
    if ((await this.removeTree(repoPath, path)).code !== 0) {
      // A program that writes on has made a folder again at the old place, and git refuses. So it is
      // shown the new one, which moves once more.
      const moved = trees.map(each => join(aside.path, placeWithin(each, path) ?? ''))
      await this.run(['worktree', 'repair', ...moved], repoPath)
      const listed = (await this.branches.registration(repoPath, aside.path))?.path ?? path
      inner = (await this.branches.inner(repoPath, listed)).map(tree => tree.path)
      await aside.moveOn()
      const run = await this.removeTree(repoPath, listed)
      if (run.code !== 0 && (await this.branches.registration(repoPath, listed))) {
        return run.stderr.trim() || t.session.worktree.removeFailed
      }
    }
    // `claude` locks its own, and their branches would stay in use for ever.
    for (const each of inner) await this.removeTree(repoPath, each, true)
    return null
  }

  /** One that is locked, or can't be moved: it may be gone already. */
  private async removeInPlace(repoPath: string, path: string): Promise<string | null> {
    const first = await this.removeTree(repoPath, path)
    if (first.code === 0) return null
    const listed = await this.branches.registration(repoPath, path)
    const words = first.stderr.trim()
    if (listed?.locked && !listed.unfinished) return words || t.session.worktree.removeFailed
    // Git knows one that is gone with the folder above it by no other name.
    const known = listed && isSamePlace(listed.path, path) ? listed.path : path
    const second = await this.clear(repoPath, known)
    if (second.code !== 0 && (await this.branches.registration(repoPath, path))) {
      return second.stderr.trim() || words || t.session.worktree.removeFailed
    }
    if ((await stateOf(path)) !== 'none') console.warn(`${path} is still there: ${words}`)
    return null
  }

  /** Deletes the folder and what git knows of it, also of one that was never finished. */
  async clear(repoPath: string, path: string): Promise<GitRun> {
    const unfinished = (await this.branches.registration(repoPath, path))?.unfinished
    if (unfinished) await endCheckoutsOf(path)
    const failure = await this.keepSubmodules(repoPath, path)
    if (failure !== null) return { stdout: '', stderr: failure, code: 1 }
    try {
      await rm(path, { recursive: true, force: true })
    } catch (error) {
      console.warn(`Could not delete the rest of the worktree ${path}`, error)
    }
    return this.removeTree(repoPath, path, unfinished)
  }

  /** Null, or why they would go with the worktree. */
  private keepSubmodules(repoPath: string, path: string): Promise<string | null> {
    return keepSubmodules(this.run, repoPath, path).then(() => null, messageOf)
  }

  /**
   * `locked`: as git itself leaves a checkout that was broken off. That, and our own lock, take a second
   * `--force`.
   */
  private async removeTree(repoPath: string, path: string, locked = false): Promise<GitRun> {
    const isHeld = locked || (await lockOf(repoPath, path)) === OUR_LOCK
    const force = isHeld ? ['--force', '--force'] : ['--force']
    return this.run(['worktree', 'remove', ...force, path], repoPath)
  }

  /**
   * Clears our worktrees that were never finished or whose folder is gone, at this path or on this
   * branch: git would refuse to use either again. Answers whether there were any.
   */
  async clearDead(repoPath: string, path: string | null, branch: string): Promise<boolean> {
    let cleared = false
    for (const tree of await this.branches.worktrees(repoPath)) {
      const concerned = tree.branch === branch || (path !== null && sameWorktree(tree.path, path))
      if (!concerned || (tree.locked && !tree.unfinished) || !this.isOurs(tree.path)) continue
      if (!tree.unfinished && (await stateOf(tree.path)) !== 'none') continue
      // Git says why when it finds the place taken.
      if (!(await this.branches.keepListed(repoPath, tree, branch)).ok) continue
      if (!(await this.branches.keepAside(repoPath, tree.path, branch)).ok) continue
      await this.clear(repoPath, tree.path)
      cleared = true
    }
    return cleared
  }

  /** A person's own worktree may lie on a disk that isn't mounted now. */
  private isOurs(path: string): boolean {
    const place = dirname(path)
    return IN_REPO_ROOTS.includes(basename(place)) || isSamePlace(dirname(place), this.root)
  }
}
