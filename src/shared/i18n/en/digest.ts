import type { Dictionary } from '../ja'

export const digest: Dictionary['digest'] = {}
