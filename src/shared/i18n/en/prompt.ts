import type { Dictionary } from '../ja'
import { GENERAL_TERMS, PR_SHOTS } from './prompt/shared-sentences'
import { spec } from './prompt/spec'

export const prompt: Dictionary['prompt'] = {
  generalTerms: GENERAL_TERMS,
  prShots: PR_SHOTS,
  ...spec,
}
