import type { Dictionary } from '../ja'

export const nextSessions: Dictionary['nextSessions'] = {
  title: 'Sessions',
  newSession: 'New session',
  sections: { yours: 'Your turn', running: 'Running', rest: 'Others' },
  filter: { all: 'All', label: 'Filter by repository' },
  insideLabel: 'Sessions',
  line: {
    notSent: 'Not sent yet',
    limitHeld: clock => `Usage limit. Resumes automatically at ${clock}`,
    ciWaiting: pr => `Waiting for CI on PR #${pr}`,
    stopped: {
      api_error: 'Stopped by a connection error',
      rate_limit: 'Stopped at the usage limit',
      exited: 'Stopped because the process exited',
    },
  },
  ago: elapsed => `${elapsed} ago`,
  justNow: 'just now',
  remove: 'Move to trash',
  empty: 'No sessions yet. Pick a repository to start one, and it shows up here',
  keys: {
    moveRow: 'Move between rows (inside a session, opens after a short pause)',
    openPickedRow: 'Open the chosen row',
  },
}
