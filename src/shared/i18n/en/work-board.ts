import type { Dictionary } from '../ja'

export const workBoard: Dictionary['workBoard'] = {}
