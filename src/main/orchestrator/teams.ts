import { shortId } from '../../shared/session/heading'
import { headingOf } from '../session/runtime'
import { TeamAfterBook } from '../team/after-book'
import { TeamLedgerBook } from '../team/ledger-book'
import { ledgerMember } from '../team/ledger-member'
import { LetterBook } from '../team/letters'
import { ManagerSeat } from '../team/manager-seat'
import { teamMates } from '../team/mates'
import { PrWatchBook } from '../team/pr-watch-book'
import { TeamPrefaces } from '../team/prefaces'
import { TeamStarts } from '../team/start-team'
import { TeamBook } from '../team/team-book'
import { TeamHub } from '../team/team-hub'
import { TurnHolds } from '../team/turn-holds'
import { turnMarks } from '../team/turn-marks'
import { TeamWatchBook } from '../team/watch-book'
import { buildMemberRuns } from './member-runs'
import type { Orchestrator } from './orchestrator'
import { buildTeamCommands } from './team-commands'

/** The books of teams around the hub's sessions. */
export function buildTeams(hub: Orchestrator): TeamHub {
  const mates = teamMates(hub)
  const marks = turnMarks()
  const ledger = new TeamLedgerBook({
    store: hub.deps.teamLedger,
    isTeam: groupId => hub.groups.managerOf(groupId) !== null,
    memberOf: id => ledgerMember(hub.registry.get(id), runs.phaseOf(id)),
    onChange() {
      after.lookAgain()
      hub.registry.publish()
    },
  })
  const prefaces = new TeamPrefaces({
    mates,
    ledgerRows: groupId => ledger.rows(groupId),
    memberLimitOf: repoPath => hub.settings.teamMaxMembers(repoPath),
  })
  const letters: LetterBook = new LetterBook({
    mates,
    refresh: session => hub.registry.refresh(session),
    isRunning: session => hub.processes.isRunning(session),
    sendLetters: (...written) => hub.sending.sendLetters(...written),
    resume: id => hub.resuming.resumeSession(id),
    afterSetup: (id, then) => hub.repoSetup.after(id, then),
    contractFor: member => prefaces.contractFor(member),
    noteStall: (member, stall) => news.noteStall(member, stall),
    written: (target, written) => holds.noteLetters(target, written),
  })
  const holds = new TurnHolds({
    mates,
    publish: () => hub.registry.publish(),
    resumeAtOf: id => news.resumeAtOf(id),
    isWaking: session => letters.isWaking(session),
    notify: notice => hub.deps.notifier?.notify(notice),
    tellReply: ({ record }) => hub.features.ciWatch.tellReply(record.id),
  })
  const { gh } = hub.deps
  const after: TeamAfterBook = new TeamAfterBook({
    ledger,
    mates,
    letters,
    gh,
    spawn: (...assigned) => starts.spawnMember(...assigned),
    memberLimitOf: repoPath => hub.settings.teamMaxMembers(repoPath),
    isWatched: (repoPath, pr) => prWatches.isWatched(repoPath, pr),
    isThere: id => hub.registry.get(id)?.disposed === false,
  })
  const prWatches: PrWatchBook = new PrWatchBook({
    mates,
    letters,
    gh,
    store: hub.deps.prWatches,
    isTeam: groupId => hub.groups.managerOf(groupId) !== null,
    titleOf(id) {
      const member = hub.registry.get(id)
      return member ? headingOf(member) : (ledger.current(id)?.memberTitle ?? shortId(id))
    },
    settle: (...ended) => after.settle(...ended),
  })
  const runs = buildMemberRuns(hub, {
    mates,
    letters,
    ledger,
    watches: prWatches,
    resumeAtOf: id => news.resumeAtOf(id),
  })
  const news: TeamWatchBook = new TeamWatchBook({
    mates,
    marks,
    letters,
    runs,
    sessions: () => hub.registry.all(),
    publish: () => hub.registry.publish(),
    usageByAccount: () => hub.deps.accounts.usageByAccount(),
    approvalsOf: (member, pr) => hub.prLookups.approvalsOf(member, pr),
  })
  const seat = new ManagerSeat({
    mates,
    sessions: () => hub.registry,
    groups: () => hub.groups,
    moved(from, to) {
      letters.move(from, to)
      holds.move(from, to)
    },
  })
  const starts = new TeamStarts({
    sessionOf: id => hub.registry.get(id),
    groups: () => hub.groups,
    launch: input => hub.launching.launchSession(input),
    start: (...assigned) => runs.start(...assigned),
  })
  const command = buildTeamCommands(hub, {
    mates,
    marks,
    letters,
    runs,
    after,
    ledger,
    spawn: starts.spawnMember,
  })
  const team = new TeamBook({
    mates,
    marks,
    letters,
    holds,
    news,
    command,
    remove: id => hub.removal.trashSession(id),
  })
  return new TeamHub(team, {
    mates,
    marks,
    letters,
    holds,
    prefaces,
    seat,
    starts,
    runs,
    ledger,
    after,
    prWatches,
    news,
    command,
    sessions: () => hub.registry,
    groups: () => hub.groups,
  })
}
