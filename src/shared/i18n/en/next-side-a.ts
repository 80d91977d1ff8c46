import type { Dictionary } from '../ja'

export const nextSideA: Dictionary['nextSideA'] = {
  foot: {
    tools: 'App settings and records',
    account: label => `AI account ${label}. Opens the AI account settings`,
    accountUnknown: 'AI account',
    limit: window => `Usage ${window}`,
    limitNone: 'Usage',
    limitNoValue: '—',
    stopped: (n, why) => `${n} stopped${why}`,
    stoppedUntil: clock => `Resets at ${clock}`,
    limitHeld: n => `${n} waiting for the limit`,
    limitHeldUntil: clock => `Resumes at ${clock}`,
  },
  worktimeLead: minutes =>
    `Time the AI spent using tokens, per repository owner, with overlaps counted once. Gaps under ${minutes} minutes are joined`,
  subEmpty: 'What you ask here stays out of the main conversation. Ask from the box below',
  accountUntilRepo: 'Set once you pick a repository',
}
