import type { Dictionary } from '../ja'

export const nextSideA: Dictionary['nextSideA'] = {}
