import type { Dictionary } from '../ja'

export const nextSession: Dictionary['nextSession'] = {
  ciTail: { running: names => `Running: ${names}` },
  back: {
    sessions: '← Sessions',
    team: name => `← ${name}`,
    teamFallback: '← Team',
  },
  line: {
    context: percent => `Context ${percent}%`,
    model: name => `Model ${name}. Press to choose the model and effort`,
    runner: {
      catchup: 'Writing the spec',
      sub: 'Sub-session is looking into it',
      summary: 'Making a summary',
      review: 'Reviewing the PR',
      ci: 'Waiting for the PR checks',
      setup: 'Preparing the workspace',
      background: 'Background work is running',
    },
  },
  more: {
    reaccount: 'Restart with another AI account',
    conciergeHint:
      'When on, Vantrel picks skills for what you send and carries it from the spec to the PR and checks',
    pendingHint: 'When on, ⌘⏎ holds your instructions instead of sending them',
  },
  pendingRunHint: 'Switch off “Pending” below to run',
  pendingHoldHint: 'Held instead of sent, until “Pending” below is off',
  composer: { sub: 'Ask the sub-session', brief: 'Ask what is unclear' },
  tools: { label: 'Actions for this session', more: 'More actions' },
  stopped: {
    api_error: 'Stopped by a network error',
    rate_limit: 'Stopped at the usage limit',
    exited: 'Stopped because the process exited',
    limitHeld: clock => `Waiting for the usage limit. Resumes automatically at ${clock}`,
  },
  tabs: { label: 'Switch view', yourTurn: 'Your turn in the conversation' },
  keys: { stepTab: 'Previous / next tab' },
}
