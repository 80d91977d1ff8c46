import type { Dictionary } from '../ja'

export const digest: Dictionary['digest'] = {
  formatting: 'Formatting…',
  formattingFailed: 'Formatting failed · can retry',
  summaryFailed: reason => `Could not create the one-line card summary (${reason})`,
  materialFailed: reason => `Could not gather material for the spec (${reason})`,
  notShaped: 'The spec did not come out as a readable piece',
  catchupFailed: reason => `Could not create the spec (${reason})`,
  defaultTitle: 'Spec',
  specSkipped: {
    noBody: 'Could not create the spec (there is no conversation to work from yet)',
    aiDisabled: 'Could not create the spec (AI formatting is turned off)',
  },
  saveFailed: reason => `Could not save the spec (${reason})`,
  diffFailed: reason => `Could not get the changes to include in the spec (${reason})`,
  noJson: head => `No JSON found: ${head}`,
  badSummary: 'The card summary has an invalid shape',
  retryFailed: reason =>
    `Rewriting the spec failed, so the first version is used as is (${reason})`,
  usage: {
    noResponse: 'Could not refresh usage limits (no response)',
    unreadable: 'Could not refresh usage limits (could not read the content)',
    switched: 'The account changed, so it is refreshing again',
    unavailable: 'Could not refresh usage limits',
    held: 'Skipped the refresh because the last attempt failed only a moment ago',
    saveFailed: reason =>
      `Could not save usage limits. The previous values will not show on the next launch (${reason})`,
    probeFailed: reason =>
      `Could not fetch usage limits because claude could not be started (${reason})`,
    probeMissed: (why, ms) => `The one-off usage-limit fetch failed: ${why} (${ms}ms)`,
    probeTimeout: ms => `no response after waiting ${ms}ms`,
    probeError: reason => `an error came back: ${reason ?? 'no reason'}`,
    probeExited: code => `exited before responding (exit code ${code ?? '-'})`,
    probeSpawnError: reason => `could not start: ${reason}`,
  },
}
