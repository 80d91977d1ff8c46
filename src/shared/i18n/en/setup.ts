import type { Dictionary } from '../ja'

export const setup: Dictionary['setup'] = {}
