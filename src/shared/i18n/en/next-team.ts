import type { Dictionary } from '../ja'

export const nextTeam: Dictionary['nextTeam'] = {}
