import type { Dictionary } from '../ja'

export const time: Dictionary['time'] = {}
