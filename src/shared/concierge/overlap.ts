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
  /** Merging the commits of the two sessions conflicts. */
  conflict: boolean
}
