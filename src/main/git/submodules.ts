import { existsSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { GitRunner } from './git-runner'
import { commonDirOf, recordOf } from './worktree-folder'

// Git keeps the submodules of a worktree in its own record of that worktree and deletes them with
// it. Commits that were made there and never pushed exist nowhere else, so they wait beside the
// record until the worktree is made again or its session deleted for good.

/** Before the worktree goes, whether its folder still stands or not. */
export async function keepSubmodules(
  run: GitRunner,
  repoPath: string,
  worktreePath: string,
): Promise<void> {
  const modules = await modulesOf(repoPath, worktreePath)
  if (modules === null || !(await holdWork(run, modules))) return
  const kept = await keptPlace(repoPath, worktreePath)
  await mkdir(dirname(kept), { recursive: true })
  // Those of an earlier session of that name stay; nothing brings the new ones back by itself.
  await rename(modules, existsSync(kept) ? `${kept}-${Date.now()}` : kept)
}

/** Git finds them in the new worktree as soon as somebody asks for its submodules. */
export async function returnSubmodules(repoPath: string, worktreePath: string): Promise<void> {
  const kept = await keptPlace(repoPath, worktreePath)
  if (!existsSync(kept)) return
  const modules = await modulesOf(repoPath, worktreePath)
  if (modules !== null && !existsSync(modules)) await rename(kept, modules)
}

export async function dropSubmodules(repoPath: string, worktreePath: string): Promise<void> {
  await rm(await keptPlace(repoPath, worktreePath), { recursive: true, force: true })
}

async function keptPlace(repoPath: string, worktreePath: string): Promise<string> {
  return join(await commonDirOf(repoPath), 'vantrel-submodules', basename(worktreePath))
}

/** Where git has the worktree's submodules, if any; null when it doesn't know the worktree. */
async function modulesOf(repoPath: string, worktreePath: string): Promise<string | null> {
  const record = await recordOf(repoPath, worktreePath)
  return record && join(record, 'modules')
}

/** Whether any of them has commits or a stash that no remote has, as far as is known. */
async function holdWork(run: GitRunner, modules: string): Promise<boolean> {
  for (const dir of await gitDirsIn(modules)) {
    // Its working tree is gone by now, which git would stumble over.
    const here = ['--git-dir=.', '--work-tree=.']
    // A bare "refs/stash" would fail where there is none.
    const all = ['HEAD', '--branches', '--glob=refs/stas[h]', '--not', '--remotes']
    const own = await run([...here, 'rev-list', '--max-count=1', ...all, '--'], dir)
    if (own.code !== 0 || own.stdout !== '') return true
  }
  return false
}

/** A submodule is called by its path, and may have submodules of its own. */
async function gitDirsIn(folder: string): Promise<string[]> {
  const found: string[] = []
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    if (!entry.isDirectory()) continue
    const dir = join(folder, entry.name)
    const isRepo = existsSync(join(dir, 'HEAD'))
    if (isRepo) found.push(dir)
    found.push(...(await gitDirsIn(isRepo ? join(dir, 'modules') : dir)))
  }
  return found
}
