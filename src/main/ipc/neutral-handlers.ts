import { DEFAULT_ACCOUNT_ID } from '../../shared/accounts/accounts'
import type { IpcHandlers } from '../../shared/api-spec'
import type { GithubRef } from '../../shared/github/github-view'
import type { PrAskView } from '../../shared/github/pr-ask'
import { type PrBriefView, prBriefKey } from '../../shared/github/pr-brief'
import { t } from '../../shared/i18n'
import { noOriginView } from '../../shared/instructions/repo-instructions'
import type { Refusal } from '../../shared/result'
import type { ControlResult } from '../../shared/session/models'
import { EMPTY_REPO_SETUP } from '../../shared/setup/repo-setup'

const refuse = (reason: string): Refusal => ({ ok: false, reason })
const noSession = () => refuse(t.session.notFound)
const noGroup = () => refuse(t.session.group.notFound)
const notSaved = () => refuse(t.settings.repo.saveFailed)
const notDone = () => refuse(t.mail.page.actionFailed)
const notRunning = (): ControlResult => ({ ok: false, error: t.session.notRunning })
const nothing = () => {}

const noPrBrief = (ref: GithubRef): PrBriefView => ({
  key: prBriefKey(ref),
  state: 'failed',
  brief: {},
  source: null,
  headOid: '',
  error: t.github.notFound,
})

const noPrAsk = (ref: GithubRef): PrAskView => ({
  key: prBriefKey(ref),
  source: null,
  headOid: '',
  turns: [],
})

/**
 * The calls whose owner isn't built yet. Reading finds nothing, doing is refused; none of them
 * says that something was done. Whoever builds an owner moves its calls from here to
 * `buildHandlers`; the list ends empty and then goes.
 */
export const neutralHandlers = {
  // Sessions
  listSessions: () => [],
  launch: () => refuse(t.session.startFailedPlain),
  launchTeam: () => refuse(t.session.startFailedPlain),
  resume: nothing,
  resumeStopped: (_text, ids) => ({
    sent: [],
    failed: ids.map(id => ({ id, reason: t.session.notFound })),
  }),
  restartWithAccount: noSession,
  send: nothing,
  interrupt: nothing,
  runShell: nothing,
  respondPermission: nothing,
  answerQuestions: nothing,
  setTitle: nothing,
  markSeen: nothing,
  uncommittedFiles: () => null,
  isDirty: () => false,
  remove: () => ({ removed: false, reason: t.session.notFound }),

  // The conversation
  history: () => [],
  historyEvents: () => [],
  historyPacked: () => new TextEncoder().encode('[]'),
  toolResult: () => null,
  getSlashCommands: () => [],
  writeAttachmentCopy: () => null,
  pickAttachments: () => [],
  readImage: () => null,

  // Model, effort and background work
  listModels: () => ({ models: [], error: t.session.notRunning }),
  cachedModels: () => [],
  setModel: notRunning,
  appliedSettings: () => ({}),
  setEffort: notRunning,
  parallelWork: () => ({ running: [], settled: [] }),
  markParallelSeen: nothing,
  stopBackgroundTask: notRunning,

  // Held instructions, handoff, branch, terminal
  getPending: () => [],
  addPending: () => [],
  removePending: () => [],
  runPending: noSession,
  startHandoff: noSession,
  openSub: () => ({ events: [], state: 'idle', forkedAtTurn: -1, error: t.session.notFound }),
  sendSub: nothing,
  interruptSub: nothing,
  openTerminal: () => ({ state: 'idle', notice: t.session.notFound }),
  writeTerminal: nothing,
  resizeTerminal: nothing,

  // Changes
  getDiff: () => ({ text: '', notice: t.session.noWorktreeYet }),
  getCommits: () => ({ commits: null, notice: t.session.noWorktreeYet }),
  getCommitDiff: () => ({ text: '', notice: t.session.noWorktreeYet }),
  getCarryout: () => null,

  // Groups and teams
  createGroup: noSession,
  joinGroup: noGroup,
  leaveGroup: nothing,
  renameGroup: noGroup,
  trashGroup: noGroup,
  refreshWorkBoard: nothing,
  workBoardOpened: nothing,

  // Trash
  listTrash: () => ({ items: [], retention: null }),
  trashConversation: () => [],
  restoreTrash: noSession,
  purgeTrash: noSession,
  emptyTrash: nothing,
  setTrashRetention: nothing,

  // Autopilot
  sendConcierge: nothing,
  setConcierge: nothing,

  // Explainers and pages
  openBrief: () => null,
  askBrief: nothing,
  listCatchups: () => [],
  getCatchup: () => null,

  // GitHub viewer
  githubView: () => ({ ok: false, reason: t.github.notFound, notFound: true }),
  githubFiles: () => refuse(t.github.notFound),
  githubRef: () => refuse(t.github.notFound),
  mergeGithubPr: () => refuse(t.github.notFound),
  getGithubViewer: () => true,
  setGithubViewer: nothing,
  openPrBrief: noPrBrief,
  remakePrBrief: noPrBrief,
  openPrShots: () => ({ pairs: [], reason: null }),
  openPrAsk: noPrAsk,
  askPr: noPrAsk,
  restartPrAsk: noPrAsk,

  // Repositories
  listRepos: () => ({ entries: [], notice: null }),
  listBranches: () => ({ branches: [], stale: true }),
  defaultBranch: () => null,
  openLink: nothing,

  // Settings of a repository. No reason is given: the true one would be that nobody looked.
  repoSetup: () => ({ ...EMPTY_REPO_SETUP }),
  saveRepoSetup: notSaved,
  draftRepoSetup: noSession,
  cancelRepoSetupDraft: nothing,
  repoInstructions: noOriginView,
  repoInstructionsHistory: () => [],
  repoInstructionsDiff: () => null,
  remoteControl: () => true,
  setRemoteControl: notSaved,
  teamMaxMembers: () => 10,
  setTeamMaxMembers: notSaved,
  mergeBy: () => 'human',
  setMergeBy: notSaved,
  repoAccount: () => ({ key: null, accountId: null, reason: '' }),
  setRepoAccount: notSaved,
  repoGithub: () => ({ key: null, user: null, reason: '', accounts: [], listError: null }),
  setRepoGithub: notSaved,
  repoBrowser: () => ({
    key: null,
    account: null,
    reason: '',
    browsers: [],
    profiles: {},
    defaultBrowser: null,
  }),
  setRepoBrowser: notSaved,
  repoMail: () => ({ key: null, accountId: null, reason: '', accounts: [] }),
  setRepoMail: notSaved,

  // Accounts, usage limits and working time
  getAccounts: () => ({ accounts: [], defaultId: DEFAULT_ACCOUNT_ID, loggingIn: null }),
  beginAccountLogin: () => ({ ok: false, error: t.accounts.ai.notFound }),
  cancelAccountLogin: nothing,
  addAccount: notDone,
  removeAccount: () => refuse(t.accounts.ai.notFound),
  setDefaultAccount: () => refuse(t.accounts.ai.notFound),
  listAwsProfiles: () => ({ profiles: [], error: null }),
  refreshUsageLimits: () => ({ ok: false, error: t.accounts.ai.usageNotReady }),
  listWorktime: () => [],
  beginGithubLogin: notDone,
  finishGithubLogin: () => ({ ok: false, reason: null }),
  cancelGithubLogin: nothing,

  // Mail, writing style and the reader
  answerMailSend: notDone,
  mailAccounts: () => [],
  loginMail: () => ({ ok: false, reason: t.mail.page.actionFailed, outcome: 'failed' }),
  cancelMailLogin: nothing,
  setDefaultMail: notDone,
  logoutMail: notDone,
  mailAdminText: () => '',
  getReplyStyle: () => ({ text: '', path: '', custom: false }),
  getReaderStatus: () => ({ tool: false, trusted: false, readers: [] }),
  askReaderPermission: nothing,
  forgetReaderWorkspace: nothing,

  // The application itself
  toastReady: nothing,
  // Any answer would claim that something is missing on this computer.
  getSetupStatus: () => {
    throw new Error(t.setup.probeFailed)
  },
  getClamshell: () => ({ enabled: false, ready: true, setupCommand: '' }),
  setClamshell: nothing,
  getUpdateStatus: () => ({ ready: null }),
  runUpdate: () => refuse(t.notify.updateNotReady),
  getLocalePreference: () => null,
  setLocalePreference: nothing,
  getTheme: () => 'vantrel',
  setTheme: nothing,
  getNextUi: () => false,
  setNextUi: nothing,
  getRepoTabOrder: () => [],
  setRepoTabOrder: nothing,
  getTeamSideOrder: () => [],
  setTeamSideOrder: nothing,
} satisfies Partial<IpcHandlers>
