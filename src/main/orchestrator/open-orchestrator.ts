import { homedir } from 'node:os'
import { join } from 'node:path'
import { paintedTheme } from '../../shared/shell/theme'
import { createDirenv } from '../driver/direnv'
import { createProcessSpawner } from '../driver/process-spawner'
import { SessionDriver } from '../driver/session-driver'
import { spawnEnv } from '../driver/spawn-env'
import type { OriginReader } from '../git/origin-reader'
import { listRepos } from '../git/repos'
import { createGhClient } from '../github/gh-client'
import { type GhRunner, runGh } from '../github/gh-runner'
import { SessionPrs } from '../github/session-prs'
import type { PrShotStore } from '../github/shots/pr-shot-store'
import { shotsOf } from '../github/shots/report-line'
import { createShotKeeper } from '../github/shots/shot-keeper'
import { AiReviewLog } from '../review/ai-review-log'
import { EventLog } from '../session/event-log'
import { createPtySpawner } from '../session/pty-spawner'
import { SessionTerminal } from '../session/session-terminal'
import type { OpenConfig } from '../shell/config'
import { createBriefSpawner } from '../side-runs/brief-spawner'
import { JobQueue } from '../side-runs/job-queue'
import { GroupStore } from '../stores/group-store'
import { MemberRunStore } from '../stores/member-run-store'
import { MemoStore } from '../stores/memo-store'
import { PrWatchStore } from '../stores/pr-watch-store'
import { RepoKeyStore } from '../stores/repo-key-store'
import { RepoSetupStore } from '../stores/repo-setup-store'
import { SessionStore } from '../stores/session-store'
import { TeamLedgerStore } from '../stores/team-ledger-store'
import { TrashStore } from '../stores/trash-store'
import { WorkStatusStore } from '../stores/work-status-store'
import { teamSocketPath } from '../team/command/socket-path'
import type { OrchestratorDeps } from './deps'
import { Orchestrator } from './orchestrator'

type OpenOrchestrator = Pick<
  OrchestratorDeps,
  | 'push'
  | 'notifier'
  | 'setAwake'
  | 'observeCards'
  | 'worktrees'
  | 'accounts'
  | 'github'
  | 'browsers'
  | 'instructions'
  | 'mail'
  | 'engine'
  | 'reader'
  | 'style'
  | 'loginShell'
> & {
  stateDir: string
  config: OpenConfig
  originKeyOf: OriginReader
  shots: PrShotStore
  /** In place of the program. */
  gh?: GhRunner
}

/** The hub on the files of the state folder and the installed programs. Call its `init` next. */
export function openOrchestrator({
  stateDir,
  config,
  originKeyOf,
  shots,
  gh: run = runGh,
  ...deps
}: OpenOrchestrator): Orchestrator {
  const at = (name: string) => join(stateDir, name)
  const { slashCommands, defaultModel, models, aiDigest } = config.current()
  const { worktrees } = deps
  const gh = createGhClient(run, deps.github)
  const prs = new SessionPrs({ gh, worktrees })
  return new Orchestrator({
    ...deps,
    originKeyOf,
    listRepos: () =>
      listRepos(homedir(), {}, undefined, {
        found: repo => deps.push('onRepoFound', repo),
        opened: list => deps.push('onReposOpened', list),
      }),
    store: new SessionStore(at('sessions.json')),
    trash: new TrashStore(at('trash.json')),
    groups: new GroupStore(at('groups.json')),
    repoSetups: new RepoSetupStore(at('repo-setup.json')),
    mergeByStore: new RepoKeyStore(at('repo-loop-merge.json')),
    remoteControl: new RepoKeyStore(at('repo-remote-control.json')),
    memberLimit: new RepoKeyStore(at('repo-team-members.json')),
    memos: new MemoStore(at('memos.json')),
    workStatus: new WorkStatusStore(at('work-status')),
    memberRuns: new MemberRunStore(at('member-runs.json')),
    teamPlace: { socketPath: teamSocketPath(stateDir), binDir: at('bin') },
    teamLedger: new TeamLedgerStore(at('team-ledger.json')),
    prWatches: new PrWatchStore(at('pr-watch.json')),
    aiReviewLog: new AiReviewLog(at('ai-review-log.json'), gh),
    logFor: id => new EventLog(at(join('sessions', id, 'events.jsonl')), at('sessions')),
    gh,
    direnv: createDirenv(),
    createDriver: options =>
      new SessionDriver(createProcessSpawner('claude', () => spawnEnv(options))),
    createTerminal: hooks => new SessionTerminal({ ...hooks, spawn: createPtySpawner() }),
    queue: new JobQueue(2, 1),
    catchupQueue: new JobQueue(1, 1),
    aiDigest,
    theme() {
      const { theme, nextUi } = config.current()
      return paintedTheme(theme, nextUi)
    },
    nextUi: () => config.current().nextUi,
    briefSpawn: createBriefSpawner({ appEnv: () => spawnEnv() }),
    keepShots: createShotKeeper({ store: shots, originKeyOf, prs, worktrees }),
    shotsOf: record => shotsOf(record, shots.diffs),
    trashRetention: () => config.current().trashRetention,
    slashCommands,
    defaultModel,
    models,
    persistSlashCommands: (repoPath, commands) =>
      config.persist(stored => ({
        slashCommands: { ...stored.slashCommands, [repoPath]: commands },
      })),
    persistModels: list => config.persist(() => ({ models: list })),
  })
}
