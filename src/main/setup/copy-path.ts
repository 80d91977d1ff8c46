import type { Stats } from 'node:fs'
import {
  chmod,
  constants,
  copyFile,
  lstat,
  mkdir,
  readdir,
  realpath,
  rm,
  stat,
} from 'node:fs/promises'
import { dirname, join, sep } from 'node:path'
import { t } from '../../shared/i18n'
import { givenFile } from '../stores/given-file'
import { isMissing } from '../stores/json-file'

/** What is larger consists of holes, or never ends: its copy would fill the disk. */
const MAX_FILE_BYTES = 64 * 1024 ** 3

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
  else await copyOne(from, to)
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
  if (above.includes(idOf(source))) throw new Error(t.session.repoSetup.linkLoop(from))
  await dropLink(to)
  await mkdir(to, { recursive: true })
  const within = [...above, idOf(source), idOf(await stat(to))]
  for (const entry of await readdir(from, { withFileTypes: true })) {
    signal.throwIfAborted()
    const [inner, copy] = [join(from, entry.name), join(to, entry.name)]
    const found = entry.isSymbolicLink() ? await stat(inner).catch(nullIfMissing) : entry
    // A link that leads nowhere serves nobody there either.
    if (found === null) continue
    // Noticed only on the way back, half of the disk would be copied by then.
    if (entry.isSymbolicLink() && found.isDirectory() && (await holds(inner, from))) {
      throw new Error(t.session.repoSetup.linkLoop(inner))
    }
    if (found.isDirectory()) await copyFolder(inner, copy, signal, within)
    else await copyOne(inner, copy)
  }
  // At the end, as the folder may be closed to writing.
  await chmod(to, source.mode & 0o777)
}

async function copyOne(from: string, to: string): Promise<void> {
  const file = await givenFile(from, { limit: MAX_FILE_BYTES })
  const there = await lstat(to).catch(() => null)
  if (there) {
    // A folder that the worktree links leads back into the clone.
    if (idOf(there) === idOf(await stat(file))) return
    // Written over, it would change every file that shares its content, as package managers do.
    await rm(to)
  }
  // Shares the blocks where the disk can.
  await copyFile(file, to, constants.COPYFILE_FICLONE)
}

/** Whether a link leads to a folder above this one. */
async function holds(link: string, folder: string): Promise<boolean> {
  const [above, below] = await Promise.all([realpath(link), realpath(folder)])
  return `${below}${sep}`.startsWith(above === sep ? sep : above + sep)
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
