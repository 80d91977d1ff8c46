import type { Dictionary } from '../ja'

export const nextSession: Dictionary['nextSession'] = {}
