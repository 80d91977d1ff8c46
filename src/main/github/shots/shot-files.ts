import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import {
  isShot,
  PR_SHOT_DIR,
  PR_SHOT_REASON,
  type ShotPairFiles,
  shotPairs,
  shotReason,
} from '../../../shared/github/shot-pairs'
import { givenFile, readGiven } from '../../stores/given-file'

/** No screenshot comes near it. */
export const MAX_SHOT_BYTES = 64 * 1024 * 1024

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
 * The pictures in a folder and the reason for having none, as far as they are files within `inside`;
 * rejects without the folder.
 */
export async function shotFilesIn(folder: string, inside: string): Promise<string[]> {
  const files: string[] = []
  for (const name of await readdir(folder)) {
    const isOurs = isShot(name) || name === PR_SHOT_REASON
    if (isOurs && (await isGiven(join(folder, name), inside))) files.push(name)
  }
  return files
}

export async function readShotFolder(folder: string, inside = folder): Promise<ShotFolder> {
  try {
    const files = await shotFilesIn(folder, inside)
    const reason = files.includes(PR_SHOT_REASON)
      ? (
          await readGiven(join(folder, PR_SHOT_REASON), { limit: MAX_SHOT_BYTES, inside })
        ).toString()
      : null
    return { pairs: shotPairs(files), reason: shotReason(reason) }
  } catch {
    return { pairs: [], reason: null }
  }
}

export function worktreeShots(worktreePath: string): Promise<ShotFolder> {
  return readShotFolder(shotDirOf(worktreePath), worktreePath)
}

function isGiven(path: string, inside: string): Promise<boolean> {
  return givenFile(path, { limit: MAX_SHOT_BYTES, inside }).then(
    () => true,
    () => false,
  )
}
