import type { Dictionary } from '../ja'

export const aiReview: Dictionary['aiReview'] = {}
