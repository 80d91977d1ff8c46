import { t } from '../i18n'

/** Changed files that a session shares with others, or with what its base branch gained since. */
export interface Overlap {
  /** Conflicting ones first, then those that share more files. */
  peers: OverlapPeer[]
  base: string[]
}

export interface OverlapPeer {
  sessionId: string
  heading: string
  files: string[]
  /** Merging the commits of the two sessions conflicts; null when git can't tell. */
  conflict: boolean | null
}

/** Names the gravest overlap in a few words, and how many others there are. */
export function overlapLabel({ peers }: Overlap): string {
  const [first] = peers
  if (!first) return t.overview.overlapBase
  const say = first.conflict ? t.overview.overlapConflict : t.overview.overlap
  return say(first.heading, peers.length - 1)
}
