import { explainers } from './prompt/explainers'
import { implementation } from './prompt/implementation'
import { organising } from './prompt/organising'
import { sessionNotes } from './prompt/session-notes'
import { GENERAL_TERMS, PR_SHOTS } from './prompt/shared-sentences'
import { spec } from './prompt/spec'
import { teamContracts } from './prompt/team-contracts'
import { teamHelp } from './prompt/team-help'
import { teamLedger } from './prompt/team-ledger'
import { teamListings } from './prompt/team-listings'
import { teamNotices } from './prompt/team-notices'
import { teamReplies } from './prompt/team-replies'
import { teamRun } from './prompt/team-run'
import { workStatusPrompts } from './prompt/work-status'

/** Every text that a model reads. People see only the few that the window shows or sends. */
export const prompt = {
  generalTerms: GENERAL_TERMS,
  prShots: PR_SHOTS,
  answerOnly: '求められたものだけを答え、ほかには何も書かない。',
  ...spec,
  ...implementation,
  ...sessionNotes,
  ...organising,
  ...explainers,
  ...workStatusPrompts,
  team: {
    ...teamHelp,
    ...teamListings,
    ...teamContracts,
    ...teamRun,
    ...teamNotices,
    ...teamReplies,
    ...teamLedger,
  },
}
