import type { Dictionary } from '../ja'

export const mail: Dictionary['mail'] = {}
