import type { Dictionary } from '../ja'

export const viewer: Dictionary['viewer'] = {}
