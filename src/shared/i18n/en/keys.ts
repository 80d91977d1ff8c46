import type { Dictionary } from '../ja'

export const keys: Dictionary['keys'] = {}
