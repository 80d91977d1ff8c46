import type { Dictionary } from '../ja'

export const accounts: Dictionary['accounts'] = {}
