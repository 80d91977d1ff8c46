import { access, readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'

/** Without holding up everything else: a clone may lie on a server that doesn't answer. */
export function isThere(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}

/** On a disk that isn't connected now, as macOS names it. */
export async function isUnmounted(path: string): Promise<boolean> {
  const disk = /^\/Volumes\/[^/]+/.exec(path)?.[0]
  return disk !== undefined && !(await isThere(disk))
}

/** Whether the worktree stands, and points to a clone that isn't there or doesn't know it. */
export async function isCutOff(worktreePath: string): Promise<boolean> {
  const pointer = await readFile(join(worktreePath, '.git'), 'utf8').catch(() => '')
  const gitDir = /^gitdir: (.+)$/m.exec(pointer)?.[1]
  return gitDir !== undefined && !(await isThere(resolve(worktreePath, gitDir)))
}
