import type { Dictionary } from '../ja'

export const rebuild: Dictionary['rebuild'] = {}
