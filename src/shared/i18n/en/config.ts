import type { Dictionary } from '../ja'

export const config: Dictionary['config'] = {}
