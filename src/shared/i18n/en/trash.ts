import type { Dictionary } from '../ja'

export const trash: Dictionary['trash'] = {}
