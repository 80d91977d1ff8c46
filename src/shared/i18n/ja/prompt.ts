import { implementation } from './prompt/implementation'
import { organising } from './prompt/organising'
import { sessionNotes } from './prompt/session-notes'
import { GENERAL_TERMS, PR_SHOTS } from './prompt/shared-sentences'
import { spec } from './prompt/spec'

/** Every text that a model reads. People see only the few that the window shows or sends. */
export const prompt = {
  generalTerms: GENERAL_TERMS,
  prShots: PR_SHOTS,
  ...spec,
  ...implementation,
  ...sessionNotes,
  ...organising,
}
