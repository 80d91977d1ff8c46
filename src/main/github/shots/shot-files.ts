import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import {
  isShot,
  PR_SHOT_DIR,
  PR_SHOT_REASON,
  type ShotPairFiles,
  shotPairs,
  shotReason,
} from '../../../shared/github/shot-pairs'

interface ShotFolder {
  pairs: ShotPairFiles[]
  /** Why there are no pictures. */
  reason: string | null
}

/** Where the session of a worktree leaves its pictures. */
export function shotDirOf(worktreePath: string): string {
  return join(worktreePath, ...PR_SHOT_DIR)
}

/**
 * The pictures in a folder and the reason for having none; rejects without the folder. Whoever opens
 * a named pipe waits for its writer, so only files count.
 */
export async function shotFilesIn(folder: string): Promise<string[]> {
  const files: string[] = []
  for (const name of await readdir(folder)) {
    const isOurs = isShot(name) || name === PR_SHOT_REASON
    if (isOurs && (await isFile(join(folder, name)))) files.push(name)
  }
  return files
}

export async function readShotFolder(folder: string): Promise<ShotFolder> {
  try {
    const files = await shotFilesIn(folder)
    const reason = files.includes(PR_SHOT_REASON)
      ? await readFile(join(folder, PR_SHOT_REASON), 'utf8')
      : null
    return { pairs: shotPairs(files), reason: shotReason(reason) }
  } catch {
    return { pairs: [], reason: null }
  }
}

export function worktreeShots(worktreePath: string): Promise<ShotFolder> {
  return readShotFolder(shotDirOf(worktreePath))
}

async function isFile(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null)
  return found?.isFile() === true
}
