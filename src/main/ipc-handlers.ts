import { homedir } from 'node:os'
import type { IpcHandlers } from '../shared/api-spec'
import { currentLocale } from '../shared/i18n'
import { isTrashRetention } from '../shared/trash'
import type { AccountBook } from './accounts/account-book'
import { accountHandlers } from './accounts/handlers'
import { type AttachmentStore, readImageDataUrl } from './attachments/attachment-store'
import type { BrowserBook } from './browser/browser-book'
import { browserHandlers } from './browser/handlers'
import type { WorktreeManager } from './git/worktree-manager'
import type { GithubBook } from './github/github-book'
import { githubHandlers } from './github/handlers'
import type { GithubViewerBook } from './github/viewer/github-viewer-book'
import { viewerHandlers } from './github/viewer/handlers'
import { type PrPages, prPagesHandlers } from './github/viewer/open-pr-pages'
import { instructionsHandlers } from './instructions/handlers'
import type { RepoInstructionsBook } from './instructions/repo-instructions-book'
import { mailHandlers } from './mail/handlers'
import type { MailAccountBook } from './mail/mail-account-book'
import { sessionHandlers } from './orchestrator/handlers'
import type { Orchestrator } from './orchestrator/orchestrator'
import type { AppReaderBook } from './reader/app-reader-book'
import type { ReaderHost } from './reader/app-reader-host'
import { readerHandlers } from './reader/handlers'
import type { ClamshellGuard } from './shell/clamshell'
import type { OpenConfig } from './shell/config'
import { configHandlers, updateHandlers } from './shell/handlers'
import type { SetupProbe } from './shell/setup-probe'
import { toasts } from './shell/toast-bus'
import type { UpdateRunner } from './shell/update-runner'
import type { StyleBook } from './style/style-book'
import type { WorktimeBook } from './worktime/worktime-book'

/** The owners that answer the page's calls. */
export interface HandlerDeps {
  hub: Orchestrator
  accounts: AccountBook
  github: GithubBook
  browsers: BrowserBook
  instructions: RepoInstructionsBook
  mail: MailAccountBook
  viewer: GithubViewerBook
  prPages: PrPages
  worktrees: WorktreeManager
  attachments: AttachmentStore
  config: OpenConfig
  clamshell: ClamshellGuard
  updates: UpdateRunner
  setupProbe: SetupProbe
  worktime: WorktimeBook
  style: StyleBook
  reader: AppReaderBook
  readerHost: ReaderHost
  /** Asks the user for files; none when cancelled. */
  pickFiles(): Promise<string[]>
}

/**
 * One function for every call of the page. It only passes on: each names the one owner that
 * answers, and decisions stay with the owner, so that no rule exists twice.
 */
export function buildHandlers(deps: HandlerDeps): IpcHandlers {
  const { hub, worktrees, attachments, config, clamshell } = deps
  return {
    ...sessionHandlers(hub),
    ...accountHandlers(deps.accounts),
    ...githubHandlers(deps.github),
    ...viewerHandlers(deps.viewer),
    ...prPagesHandlers(deps.prPages),
    ...browserHandlers(deps.browsers),
    ...instructionsHandlers(deps.instructions),
    ...mailHandlers(deps.mail),
    ...configHandlers(config),
    ...updateHandlers(deps.updates),
    ...readerHandlers(deps.reader, deps.readerHost),

    listRepos: () => hub.movedClones.list(),
    homeFolder: () => homedir(),
    listBranches: repoPath => worktrees.listBranches(repoPath),
    defaultBranch: repoPath => worktrees.defaultBranch(repoPath),
    unpushedBases: repoPath => worktrees.unpushedBases(repoPath),
    listWorktime: () => deps.worktime.spans(),

    writeAttachmentCopy: (sessionId, bytes) => attachments.writeCopy(sessionId, bytes),
    keepAttachment: (sessionId, path) => attachments.keep(sessionId, path),
    pickAttachments: () => deps.pickFiles(),
    readImage: path => readImageDataUrl(path),

    getReplyStyle: () => deps.style.read(),

    toastReady: () => toasts.ready(),
    getLocale: currentLocale,
    getSetupStatus: () => deps.setupProbe(),
    getClamshell: () => clamshell.status(),
    setClamshell(enabled) {
      config.persist(() => ({ clamshell: enabled }))
      clamshell.setEnabled(enabled)
    },
    setTrashRetention(retention) {
      config.persist(() => ({ trashRetention: isTrashRetention(retention) ? retention : null }))
      return hub.trashRetentionChanged()
    },
  }
}
