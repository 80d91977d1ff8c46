import type { Dictionary } from '../ja'

export const common: Dictionary['common'] = {}
