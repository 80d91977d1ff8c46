import type { Dictionary } from '../ja'

export const pending: Dictionary['pending'] = {}
