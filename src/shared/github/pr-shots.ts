/** In fractions of the picture's sides. */
export interface DiffBox {
  x: number
  y: number
  w: number
  h: number
}

export type ShotDifference =
  | { kind: 'size' }
  | { kind: 'same' }
  /** `areas` also counts those without a box. */
  | { kind: 'changed'; boxes: DiffBox[]; areas: number }

export interface ShotPairView {
  name: string
  /** Pictures as data URLs. */
  before: string | null
  after: string | null
  diff: ShotDifference | null
}

export interface PrShotsView {
  pairs: ShotPairView[]
  /** Why there are no pictures, in the words of the session. */
  reason: string | null
}

/** Where a pull request comes from. */
export interface PrHead {
  ref: string
  oid: string
  /** From a fork, where a branch may have the name of a session's by chance. */
  isCrossRepository: boolean
}
