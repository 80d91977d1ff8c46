import type { Dictionary } from '../ja'

export const session: Dictionary['session'] = {}
