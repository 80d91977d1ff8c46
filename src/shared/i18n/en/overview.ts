import type { Dictionary } from '../ja'

export const overview: Dictionary['overview'] = {}
