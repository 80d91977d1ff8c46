import type { Dictionary } from '../ja'

export const worktime: Dictionary['worktime'] = {}
