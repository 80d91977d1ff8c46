import { realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import { BRANCH_PREFIXES } from '../../shared/git/branches'
import { t } from '../../shared/i18n'
import type { BranchList } from '../../shared/repos'
import { type Refusal, refuse } from '../../shared/result'
import type { GitRunner } from './git-runner'

/** The clone at a path that somebody typed, which may lead to a folder inside it. */
export async function cloneAt(
  run: GitRunner,
  typed: string,
): Promise<{ ok: true; repoPath: string } | Refusal> {
  const up = await run(['rev-parse', '--show-cdup'], typed)
  // A late git says nothing about the path.
  if (up.cut) return { ok: true, repoPath: typed }
  if (up.code === 0) {
    const way = up.stdout.trim()
    return { ok: true, repoPath: way === '' ? typed : resolve(await realpath(typed), way) }
  }
  const words = up.stderr.trim()
  const isNone = words === '' ? (await run(['--version'], '/')).code === 0 : NO_REPO.test(words)
  if (isNone) return refuse(t.session.worktree.noRepository(typed))
  return refuse(t.session.worktree.createFailed(words || t.setup.items.developerTools.missing))
}

const NO_REPO = /not a git repository/

/** Why no session at all can start there, and what to do about it; null when git may know more. */
export async function obstacleIn(
  run: GitRunner,
  repoPath: string,
  listBranches: (repoPath: string) => Promise<BranchList>,
): Promise<string | null> {
  const find = (ref: string) => run(['rev-parse', '--verify', '--quiet', ref], repoPath)
  const folder = BRANCH_PREFIXES[0].slice(0, -1)
  const inTheWay = await find(`refs/heads/${folder}`)
  if (inTheWay.code === 0) return t.session.worktree.branchInTheWay(folder)
  const onBranch = (await run(['symbolic-ref', '--quiet', 'HEAD'], repoPath)).code === 0
  const commit = await find('HEAD^{commit}')
  if (!onBranch || commit.code === 0 || commit.cut) return null
  // The clone may have begun empty, and its remote have commits by now.
  const { branches } = await listBranches(repoPath)
  return branches.length > 0 ? null : t.session.worktree.noCommit
}
