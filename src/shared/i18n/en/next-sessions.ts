import type { Dictionary } from '../ja'

export const nextSessions: Dictionary['nextSessions'] = {}
