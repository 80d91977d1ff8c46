import type { Dictionary } from '../ja'

export const nextSideB: Dictionary['nextSideB'] = {}
