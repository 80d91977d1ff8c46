import type { Dictionary } from '../ja'

export const instructions: Dictionary['instructions'] = {}
