import {
  chmodSync,
  mkdirSync,
  readlinkSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, resolve } from 'node:path'

// Files that the user edits too, and may keep elsewhere behind a link.

/** Never half-written, still behind its link, and as readable as before: it may hold tokens. */
export function replaceFile(filePath: string, text: string): void {
  const target = linkedFile(filePath)
  const mode = statSync(target, { throwIfNoEntry: false })?.mode ?? 0o600
  const temporary = `${target}.tmp.${process.pid}`
  mkdirSync(dirname(target), { recursive: true })
  try {
    writeFileSync(temporary, text, { mode: 0o600 })
    chmodSync(temporary, mode & 0o777)
    renameSync(temporary, target)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}

export function linkedFile(filePath: string): string {
  try {
    return realpathSync(filePath)
  } catch {
    try {
      // The link may stand before its file does.
      return resolve(dirname(filePath), readlinkSync(filePath))
    } catch {
      return filePath
    }
  }
}
