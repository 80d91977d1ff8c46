import type { Dictionary } from '../ja'

export const chat: Dictionary['chat'] = {}
