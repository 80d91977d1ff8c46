import type { Dictionary } from '../ja'

export const start: Dictionary['start'] = {
  alreadyRuns: stateDir => `Vantrel already runs on ${stateDir}, so this start ends here`,
  noFolder: (stateDir, reason) =>
    `Could not make ${stateDir}, the folder for Vantrel's files (${reason})`,
}
