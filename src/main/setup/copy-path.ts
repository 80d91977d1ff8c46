import { existsSync, type Stats } from 'node:fs'
import {
  chmod,
  constants,
  copyFile,
  lstat,
  mkdir,
  readdir,
  readlink,
  realpath,
  rm,
  stat,
  symlink,
} from 'node:fs/promises'
import { dirname, isAbsolute, join, resolve, sep } from 'node:path'
import { t } from '../../shared/i18n'
import { within } from '../git/ignored-files'
import { givenFile } from '../stores/given-file'
import { isMissing } from '../stores/json-file'

/** What is larger consists of holes, or never ends: its copy would fill the disk. */
const MAX_FILE_BYTES = 64 * 1024 ** 3

/** Where copies go. */
export interface CopyPlace {
  worktree: string
  /** What is copied there, now or later. */
  coming: string[]
}

/**
 * Copies a file, or a folder with all it holds. In a folder, relative links stay links where they lead
 * somewhere in the worktree: a program finds its package beside it, and a workspace its own code. All
 * others are followed, since they lead to a place that counts from the main clone. An abort is heeded at
 * every entry: a worktree that is being removed must not come back.
 */
export async function copyPath(
  from: string,
  to: string,
  signal: AbortSignal,
  { worktree, coming }: CopyPlace,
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
  if (found.isDirectory()) {
    const leadsSomewhere = (target: string) =>
      within(target, to) ||
      (within(target, worktree) &&
        (coming.some(place => within(target, place)) || existsSync(target)))
    const isLink = (await lstat(from)).isSymbolicLink()
    await copyFolder(from, to, { signal, staysLink: isLink ? inFolder(to) : leadsSomewhere }, [])
  } else await copyOne(from, to)
  return 'copied'
}

interface FolderCopy {
  signal: AbortSignal
  /** Whether a relative link that leads there from the copy means what it meant before. */
  staysLink(target: string): boolean
}

/** What a link led to is copied to another place: only links within it still lead where they did. */
function inFolder(folder: string): FolderCopy['staysLink'] {
  return target => within(target, folder)
}

/** `above`: the folders that are being copied. A link back into one of them would never end. */
async function copyFolder(
  from: string,
  to: string,
  how: FolderCopy,
  above: string[],
): Promise<void> {
  const source = await stat(from)
  if (above.includes(idOf(source))) throw new Error(t.session.repoSetup.linkLoop(from))
  await dropLink(to)
  await mkdir(to, { recursive: true })
  const inside = [...above, idOf(source), idOf(await stat(to))]
  for (const entry of await readdir(from, { withFileTypes: true })) {
    how.signal.throwIfAborted()
    const [inner, copy] = [join(from, entry.name), join(to, entry.name)]
    const found = entry.isSymbolicLink() ? await stat(inner).catch(nullIfMissing) : entry
    // A link that leads nowhere serves nobody there either.
    if (found === null) continue
    if (entry.isSymbolicLink() && (await copyLink(inner, copy, how))) continue
    // Noticed only on the way back, half of the disk would be copied by then.
    if (entry.isSymbolicLink() && found.isDirectory() && (await holds(inner, from))) {
      throw new Error(t.session.repoSetup.linkLoop(inner))
    }
    if (found.isDirectory()) {
      const deeper = entry.isSymbolicLink() ? { ...how, staysLink: inFolder(copy) } : how
      await copyFolder(inner, copy, deeper, inside)
    } else await copyOne(inner, copy)
  }
  // At the end, as the folder may be closed to writing.
  await chmod(to, source.mode & 0o777)
}

/** False when its content has to be copied. */
async function copyLink(link: string, to: string, { staysLink }: FolderCopy): Promise<boolean> {
  const text = await readlink(link)
  if (isAbsolute(text) || !staysLink(resolve(dirname(to), text))) return false
  const there = await lstat(to).catch(() => null)
  if (there?.isDirectory()) return false
  if (there) await rm(to)
  await symlink(text, to)
  return true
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
