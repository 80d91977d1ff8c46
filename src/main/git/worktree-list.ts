import { basename, dirname } from 'node:path'

/**
 * On the worktree of each session, for whoever tidies up the clone: git then removes neither the
 * folder nor its branch, and gives this as the reason.
 */
export const OUR_LOCK = 'a Vantrel session works here'

/** One worktree as git has it registered, whether its folder still exists or not. */
export interface Registration {
  path: string
  /** The commit it stands on. */
  head: string
  /** Null while no branch is checked out. */
  branch: string | null
  /** By somebody else than the application. */
  locked: boolean
  /** Git was ended in the middle of making it: half-filled, and locked by git itself. */
  unfinished: boolean
}

/** Reads `git worktree list --porcelain`. */
export function parseWorktrees(text: string): Registration[] {
  const found: Registration[] = []
  for (const line of text.split('\n')) {
    const [word, value] = split(line)
    if (word === 'worktree') {
      found.push({ path: value, head: '', branch: null, locked: false, unfinished: false })
      continue
    }
    const last = found.at(-1)
    if (!last) continue
    if (word === 'HEAD') last.head = value
    if (word === 'branch') last.branch = value.replace(/^refs\/heads\//, '')
    if (word === 'locked') {
      last.locked = value !== OUR_LOCK
      last.unfinished = value === 'initializing'
    }
  }
  return found
}

/**
 * The branch that a worktree is on. One that was begun without a commit doesn't exist, and a restore
 * would never find it: git lists nothing but zeros for it.
 */
export function branchIn(tree: Registration | null): string | null {
  return tree && /[^0]/.test(tree.head) ? tree.branch : null
}

/**
 * Git prints resolved paths (`/private/tmp` for `/tmp`), so only the tail can be compared. On macOS
 * it also composes their letters, while the folder itself may have been named with "カ" and "゛".
 */
export function sameWorktree(listed: string, path: string): boolean {
  const tail = `/${basename(dirname(path))}/${basename(path)}`
  return listed.normalize().endsWith(tail.normalize())
}

/** Another with the same tail may lie elsewhere, as of a copy of the application's folder. */
export function worktreeAt(trees: Registration[], path: string): Registration | null {
  const exact = trees.find(tree => tree.path === path)
  return exact ?? trees.find(tree => sameWorktree(tree.path, path)) ?? null
}

/** Where inside the worktree another one lies, or null: `claude` makes them for its helpers. */
export function placeWithin(listed: string, path: string): string | null {
  const tail = `/${basename(dirname(path))}/${basename(path)}/`.normalize()
  const at = listed.normalize().indexOf(tail)
  return at < 0 ? null : listed.normalize().slice(at + tail.length)
}

function split(line: string): [string, string] {
  const blank = line.indexOf(' ')
  return blank < 0 ? [line, ''] : [line.slice(0, blank), line.slice(blank + 1)]
}
