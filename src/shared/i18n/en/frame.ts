import type { Dictionary } from '../ja'

export const frame: Dictionary['frame'] = {
  files: 'Choose files',
  folder: 'Folder',
  open: 'Open',
  elsewhere: 'Vantrel is open in another window.',
  useHere: 'Use it here',
  ended: 'Vantrel has ended. You can close this window.',
}
