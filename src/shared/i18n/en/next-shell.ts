import type { Dictionary } from '../ja'

export const nextShell: Dictionary['nextShell'] = {}
