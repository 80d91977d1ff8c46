import type { Dictionary } from '../ja'

export const settings: Dictionary['settings'] = {}
