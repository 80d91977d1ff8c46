import type { Dictionary } from '../ja'

export const changes: Dictionary['changes'] = {}
