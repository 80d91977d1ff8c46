import type { Dictionary } from '../ja'

export const nextChat: Dictionary['nextChat'] = {
  fold: {
    joiner: ' · ',
    tool: n => `Used tools ${n} ${n === 1 ? 'time' : 'times'}`,
    team: n => `Ran vantrel ${n} ${n === 1 ? 'time' : 'times'}`,
    'team-letter': n => `${n} team ${n === 1 ? 'message' : 'messages'}`,
  },
  question: {
    yours: 'Your turn',
    free: 'None of these (write your own; ⌘⏎ to answer)',
  },
  composer: { placeholder: 'Enter an instruction (/ for commands, ! for shell)' },
  keys: {
    pickOption: 'Pick a question option (when the question has focus; "Answer with this" sends)',
  },
}
