import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { t } from '../../shared/i18n'
import { type RepoList, repoLabel } from '../../shared/repos'

export interface ScanLimits {
  /** The deepest level that is read; the home folder is level 0. */
  depth: number
  dirs: number
  ms: number
  /** While nothing is found: an empty answer only makes the person ask again. */
  emptyMs: number
  /** For one folder. Without it the other limits would never be looked at. */
  dirMs: number
}

const LIMITS: ScanLimits = { depth: 5, dirs: 20_000, ms: 1500, emptyMs: 6000, dirMs: 500 }

const SKIP = new Set(['node_modules', 'Library', 'Applications', 'Pictures', 'Music', 'Movies'])

/** The main clones in the home folder. What lies deeper is typed as a path. */
export async function listRepos(home: string, limits: Partial<ScanLimits> = {}): Promise<RepoList> {
  const { depth, dirs, ms, emptyMs, dirMs } = { ...LIMITS, ...limits }
  const started = Date.now()
  const found: string[] = []
  let read = 0
  let cut = false

  const walk = async (dir: string, level: number): Promise<void> => {
    if (read >= dirs || Date.now() - started > (found.length > 0 ? ms : emptyMs)) {
      cut = true
      return
    }
    read += 1
    const entries = await readdirWithin(dir, dirMs)
    if (!entries) return
    const git = level > 0 && entries.find(entry => entry.name === '.git')
    if (git) {
      // A file there marks a linked worktree or a submodule.
      if (git.isDirectory()) found.push(dir)
      return
    }
    if (level >= depth) return
    for (const entry of entries) {
      if (!entry.isDirectory() || entry.name.startsWith('.') || SKIP.has(entry.name)) continue
      await walk(join(dir, entry.name), level + 1)
      if (cut) return
    }
  }
  await walk(home, 0)

  const entries = found.map(path => ({ label: repoLabel(path), path }))
  entries.sort((a, b) => a.label.localeCompare(b.label))
  return { entries, notice: cut ? t.session.reposTruncated : null }
}

const stuck = new Set<string>()

/**
 * A folder's entries, or null when it can't be read in time: macOS may hold a read until the
 * person has answered a dialog, for ever when it can't show one.
 */
export async function readdirWithin(dir: string, ms: number): Promise<Dirent[] | null> {
  // Each read that doesn't return keeps one of the few threads that all file work shares.
  if (stuck.has(dir)) return null
  const reading = readdir(dir, { withFileTypes: true }).catch(() => null)
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<null>(resolve => {
    timer = setTimeout(() => {
      stuck.add(dir)
      reading.finally(() => stuck.delete(dir))
      resolve(null)
    }, ms).unref()
  })
  const entries = await Promise.race([reading, late])
  clearTimeout(timer)
  return entries
}
