import type { Dictionary } from '../ja'

export const trash: Dictionary['trash'] = {
  title: 'Trash',
  openAria: count => (count > 0 ? `Trash (${count})` : 'Trash'),
  close: 'Close trash',
  empty: 'The trash is empty',
  emptyAll: 'Empty trash',
  restore: 'Restore',
  purge: 'Delete permanently',
  restoring: 'Restoring',
  purging: 'Deleting',
  trashedAt: when => `Moved ${when}`,
  daysLeft: days => (days === 1 ? '1 day left' : `${days} days left`),
  pending: 'Pending',
  firstRequest: 'First request',
  pendingNote: 'Queued request',
  lastReply: 'Last reply',
  back: '← Trash',
  backAria: 'Back to the trash list',
  loading: 'Loading the conversation',
  noConversation: 'No conversation was recorded',
  retentionOff: 'Auto-delete is off. Sessions stay until you delete them',
  retentionOn: span => `Sessions are deleted permanently ${span} after moving here`,
  changeSetting: 'Change setting',
  span: days => {
    if (days === 7) return '1 week'
    if (days === 30) return '1 month'
    return `${days} days`
  },
  ownCommits: n =>
    n === 1 ? '1 commit is on no other branch' : `${n} commits are on no other branch`,
  lastFiles: n =>
    n === 1
      ? '1 session has lost its clone. Its files may be the last copy, and they go too'
      : `${n} sessions have lost their clone. Their files may be the last copy, and they go too`,
  confirmPurge: {
    title: 'Delete this session permanently?',
    message: 'The branch and the conversation will be deleted. This cannot be undone',
    run: 'Delete permanently',
  },
  confirmEmpty: {
    title: 'Empty the trash?',
    message: count =>
      `The branches and conversations of ${count === 1 ? '1 session' : `${count} sessions`} will be deleted. This cannot be undone`,
    run: 'Empty',
  },
  bundle: {
    count: n => (n === 1 ? '1 session' : `${n} sessions`),
    team: 'Team',
    group: 'Group',
    manager: 'Manager',
    member: 'Member',
    more: n => `Show ${n} more`,
    confirmPurge: {
      title: 'Delete this group permanently?',
      run: 'Delete permanently',
    },
    stillMoving: 'Still moving to the trash. Try again once it finishes',
    restoreFailed: (n, detail) =>
      `Could not restore ${n === 1 ? '1 session' : `${n} sessions`} (${detail})`,
  },
  noBranch: 'No branch was recorded for this session, so it cannot be restored',
  logDiscardFailed: reason => `Could not delete the conversation (${reason})`,
  logOutsideRoot: 'its folder points outside the conversation store, so nothing was deleted',
  saveFailed: reason => `Could not save the trash (${reason})`,
  requestFailed: reason => `Could not reach the trash (${reason})`,
  setting: {
    name: 'Auto-delete from trash',
    note: 'Sessions are deleted permanently once they have been in the trash for the chosen time. When off, they stay until you delete them',
    off: 'Off',
    confirm: {
      title: span => `Delete now what has been in the trash for ${span}?`,
      run: 'Delete permanently',
    },
  },
}
