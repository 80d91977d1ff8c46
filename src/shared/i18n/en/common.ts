import type { Dictionary } from '../ja'

export const common: Dictionary['common'] = {
  cancel: 'Cancel',
  close: 'Close',
  repo: 'Repository',
  baseBranch: 'Base branch',
  pickRepo: 'Choose a repository',
}
