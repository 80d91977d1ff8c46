import type { Dictionary } from '../ja'

export const notify: Dictionary['notify'] = {}
