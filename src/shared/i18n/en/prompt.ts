import type { Dictionary } from '../ja'
import { implementation } from './prompt/implementation'
import { organising } from './prompt/organising'
import { sessionNotes } from './prompt/session-notes'
import { GENERAL_TERMS, PR_SHOTS } from './prompt/shared-sentences'
import { spec } from './prompt/spec'

export const prompt: Dictionary['prompt'] = {
  generalTerms: GENERAL_TERMS,
  prShots: PR_SHOTS,
  ...spec,
  ...implementation,
  ...sessionNotes,
  ...organising,
}
