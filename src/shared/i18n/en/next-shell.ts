import type { Dictionary } from '../ja'

export const nextShell: Dictionary['nextShell'] = {
  marks: {
    run: 'Running',
    you: 'Your turn',
    err: 'Stopped',
    aside: 'AI working on the side',
    wait: 'Waiting',
    done: 'Done',
  },
  ciMark: 'Waiting for CI',
  newsMark: 'Unread',
  rooms: {
    sessions: 'Sessions',
    team: 'Teams',
    switchLabel: 'Room',
    yourTurn: 'Something is waiting for you',
  },
  keys: {
    switchRoom: 'Switch room',
    toRoom: { sessions: 'Go to Sessions', team: 'Go to Teams' },
  },
}
