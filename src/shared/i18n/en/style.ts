import type { Dictionary } from '../ja'

export const style: Dictionary['style'] = {}
