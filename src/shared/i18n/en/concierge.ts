import type { Dictionary } from '../ja'

export const concierge: Dictionary['concierge'] = {}
