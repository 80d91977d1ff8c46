import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'

/** On a disk that isn't connected now, as macOS names it. */
export function isUnmounted(path: string): boolean {
  const disk = /^\/Volumes\/[^/]+/.exec(path)?.[0]
  return disk !== undefined && !existsSync(disk)
}

/** Whether the worktree stands, and points to a clone that isn't there or doesn't know it. */
export async function isCutOff(worktreePath: string): Promise<boolean> {
  const pointer = await readFile(join(worktreePath, '.git'), 'utf8').catch(() => '')
  const gitDir = /^gitdir: (.+)$/m.exec(pointer)?.[1]
  return gitDir !== undefined && !existsSync(resolve(worktreePath, gitDir))
}
