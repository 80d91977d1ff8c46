import type { Dictionary } from '../ja'

export const accountUi: Dictionary['accountUi'] = {}
