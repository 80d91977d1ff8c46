import type { Dictionary } from '../ja'

export const nextChat: Dictionary['nextChat'] = {}
