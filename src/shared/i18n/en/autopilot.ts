import type { Dictionary } from '../ja'

export const autopilot: Dictionary['autopilot'] = {}
