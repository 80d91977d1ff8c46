import { readdir, realpath, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import type { Listing } from '../../../shared/frame/messages'

/** What the frame's own dialog shows to choose files from. A file's path lists its folder. */
export async function listFolder(wanted: string): Promise<Listing> {
  const folder = await nearestFolder(resolve(homedir(), wanted.replace(/^~(?=\/|$)/, homedir())))
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const listed = await Promise.all(
    entries
      .filter(entry => !entry.name.startsWith('.'))
      .map(async entry => {
        const path = join(folder, entry.name)
        const isFolder = entry.isSymbolicLink()
          ? await stat(path).then(
              found => found.isDirectory(),
              () => false,
            )
          : entry.isDirectory()
        return { name: entry.name, path, isFolder }
      }),
  )
  listed.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name))
  return { folder, parent: dirname(folder), entries: listed }
}

async function nearestFolder(path: string): Promise<string> {
  const found = await stat(path).catch(() => null)
  if (found?.isDirectory()) return await realpath(path)
  const parent = dirname(path)
  return parent === path ? path : nearestFolder(parent)
}
