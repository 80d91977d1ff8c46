import type { Dictionary } from '../ja'

export const reader: Dictionary['reader'] = {}
