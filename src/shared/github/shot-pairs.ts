import { shorten } from '../long-text'

/** Where a session leaves its pictures, inside its worktree. Git ignores all of it. */
export const PR_SHOT_DIR = ['.vantrel', 'shots']

/** Says in one line why there are no pictures. */
export const PR_SHOT_REASON = 'reason.md'

const SHOT = /^(before|after)-(.+)\.(png|jpe?g|webp|gif)$/i
const REASON_LENGTH = 200

/** A screen before and after a change; at least one of the two files is there. */
export interface ShotPairFiles {
  name: string
  before: string | null
  after: string | null
}

export function isShot(file: string): boolean {
  return SHOT.test(file)
}

/** The pictures among the files, by what they show. */
export function shotPairs(files: string[]): ShotPairFiles[] {
  const pairs = new Map<string, ShotPairFiles>()
  for (const file of files) {
    const [, side, name] = SHOT.exec(file) ?? []
    if (side === undefined || name === undefined) continue
    const pair = pairs.get(name) ?? { name, before: null, after: null }
    pairs.set(name, pair)
    pair[side.toLowerCase() as 'before' | 'after'] = file
  }
  return [...pairs.values()].sort((a, b) => a.name.localeCompare(b.name))
}

/** The first line that says anything. */
export function shotReason(text: string | null): string | null {
  const lines = (text ?? '').split('\n').map(line => line.trim())
  const reason = lines.find(line => line !== '')
  return reason === undefined ? null : shorten(reason, REASON_LENGTH)
}
