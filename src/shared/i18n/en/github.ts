import type { Dictionary } from '../ja'

export const github: Dictionary['github'] = {}
