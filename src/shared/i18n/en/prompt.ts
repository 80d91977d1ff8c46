import type { Dictionary } from '../ja'

export const prompt: Dictionary['prompt'] = {}
