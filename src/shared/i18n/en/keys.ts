import type { Dictionary } from '../ja'

export const keys: Dictionary['keys'] = {
  command: {
    cheatsheet: 'Keyboard shortcuts',
    newSession: 'New session',
    back: 'Go up one level',
    submit: 'Send / confirm',
    openRow: 'Open the Nth from the top',
    moveCursor: 'Select a card',
    openCursor: 'Open the selected card',
    moveFilter: 'Move between filters',
    selectTab: 'Select a tab',
    moveStation: 'Move between carry-out stations',
    interrupt: 'Interrupt the turn',
    focusComposer: 'Back to the input',
    remove: 'Delete this session',
    findInChat: 'Find in the conversation',
  },
  note: {
    next: 'Next control',
    prev: 'Previous control',
    close: 'Close what’s on top',
    newline: 'New line in the input',
  },
  cheatsheet: 'Keyboard shortcuts',
  footFocus: 'Actions without a key can be reached with Tab',
}
