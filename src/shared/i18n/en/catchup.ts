import type { Dictionary } from '../ja'

export const catchup: Dictionary['catchup'] = {}
