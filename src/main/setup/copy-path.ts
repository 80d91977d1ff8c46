import type { Stats } from 'node:fs'
import { chmod, constants, copyFile, lstat, mkdir, readdir, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { t } from '../../shared/i18n'
import { isMissing } from '../stores/json-file'

/**
 * Copies a file, or a folder with all it holds. Links are followed, since most lead to a place that
 * counts from the main clone. An abort is heeded at every entry: a worktree that is being removed
 * must not come back.
 */
export async function copyPath(
  from: string,
  to: string,
  signal: AbortSignal,
): Promise<'copied' | 'missing'> {
  let found: Stats
  try {
    found = await stat(from)
  } catch (error) {
    if (isMissing(error) && !(await lstat(from).catch(() => null))) return 'missing'
    throw error
  }
  signal.throwIfAborted()
  await mkdir(dirname(to), { recursive: true })
  if (found.isDirectory()) await copyFolder(from, to, signal, [])
  else await copyOne(from, to, found)
  return 'copied'
}

/** `above`: the folders that are being copied. A link back into one of them would never end. */
async function copyFolder(
  from: string,
  to: string,
  signal: AbortSignal,
  above: string[],
): Promise<void> {
  const source = await stat(from)
  if (above.includes(idOf(source))) {
    throw new Error(t.session.repoSetup.linkLoop(from))
  }
  await dropLink(to)
  await mkdir(to, { recursive: true })
  const within = [...above, idOf(source), idOf(await stat(to))]
  for (const entry of await readdir(from, { withFileTypes: true })) {
    signal.throwIfAborted()
    const [inner, copy] = [join(from, entry.name), join(to, entry.name)]
    const found = entry.isSymbolicLink() ? await stat(inner).catch(nullIfMissing) : entry
    // A link that leads nowhere serves nobody there either.
    if (found === null) continue
    if (found.isDirectory()) await copyFolder(inner, copy, signal, within)
    else await copyOne(inner, copy, found)
  }
  // At the end, as the folder may be closed to writing.
  await chmod(to, source.mode & 0o777)
}

async function copyOne(from: string, to: string, found: Pick<Stats, 'isFile'>): Promise<void> {
  // Reading a pipe would wait for a writer.
  if (!found.isFile()) throw new Error(t.session.repoSetup.notAFile(from))
  const there = await lstat(to).catch(() => null)
  if (there) {
    // A folder that the worktree links leads back into the clone.
    if (idOf(there) === idOf(await stat(from))) return
    // Written over, it would change every file that shares its content, as package managers do.
    await rm(to)
  }
  // Shares the blocks where the disk can.
  await copyFile(from, to, constants.COPYFILE_FICLONE)
}

/** The copy takes a link's place, and never goes where the link leads. */
async function dropLink(path: string): Promise<void> {
  const found = await lstat(path).catch(() => null)
  if (found?.isSymbolicLink()) await rm(path)
}

function nullIfMissing(error: unknown): null {
  if (isMissing(error)) return null
  throw error
}

function idOf({ dev, ino }: Stats): string {
  return `${dev}:${ino}`
}
