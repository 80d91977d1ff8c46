import type { Dictionary } from '../ja'

export const pending: Dictionary['pending'] = {
  name: 'Pending',
  count: n => `Pending ${n}`,
  going: 'Goes out by itself as soon as the session can take it',
  unsent: 'Not read yet. Goes along with your next words; × puts it back into the input box',
  notRun: 'Not run yet. × puts it back into the input box',
  withdraw: 'Withdraw into the input box',
  holdFailed: 'Could not hold the instruction. It is back in the input box',
  withdrawFailed: 'Could not withdraw the instruction',
  switchOn: '⌘⏎ holds it (nothing is sent)',
  switchOff: '⌘⏎ sends it',
  runTitle: 'Run now?',
  runFailed: 'Could not run',
  runEmpty: 'No held instructions. Only the workspace is prepared and the session starts',
  runSome: n =>
    n === 1 ? 'Sends the 1 held instruction as one' : `Sends the ${n} held instructions as one`,
  runFirst: 'The workspace (worktree and branch) is created at this point',
  running: 'Running',
  run: 'Run',
  blockRunning: 'Wait until the turn finishes',
  blockPreparing: 'Preparing the handoff',
  remove: {
    title: 'Move this session to the trash?',
    confirm:
      'The worktree is discarded; the branch and conversation stay in the trash. You can restore it later',
    confirmPending:
      'Moves the session to the trash with the instructions you wrote. You can restore it later',
    titleStarting: 'Cancel creating this session?',
    confirmStarting: 'The half-made worktree is discarded. Nothing is kept in the trash',
    runStarting: 'Cancel creation',
    leftOpen: pr => `Autopilot stops, and PR #${pr} stays open`,
    works: 'This session is still working, and will stop',
    uncommitted: count =>
      `${count === 1 ? '1 file' : `${count} files`} with uncommitted changes will not come back when restored`,
    uncounted:
      'Not all uncommitted changes could be counted. None of them will come back when restored',
    repos: (folders, more) =>
      `Folders with a repository of their own will come back empty: ${folders.join(', ')}${more > 0 ? ` and ${more} more` : ''}`,
    ignored: (files, more) =>
      `Files that git ignores will not come back: ${files.join(', ')}${more > 0 ? ` and ${more} more` : ''}`,
    run: 'Move to trash',
    requestFailed: reason => `Could not request deleting the session (${reason})`,
  },
}
