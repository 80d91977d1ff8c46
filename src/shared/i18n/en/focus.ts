import type { Dictionary } from '../ja'

export const focus: Dictionary['focus'] = {}
