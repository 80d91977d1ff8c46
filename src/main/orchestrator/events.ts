import { DEFAULT_ACCOUNT_ID } from '../../shared/accounts/accounts'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import type { EventListeners } from '../session/driver-events'
import type { LifecycleSteps } from '../session/lifecycle-book'
import type { TurnListener, TurnSteps } from '../session/turn-book'
import type { Orchestrator } from './orchestrator'

// Who hears what of a session, and in which order. The order counts: later ones rely on what
// earlier ones have noted.

export function eventListeners(hub: Orchestrator): EventListeners {
  const { teams, memos, rebuild, concierge, briefs } = hub.features
  return {
    onActivity: session => teams.noteActivity(session),
    onRemoteInstruction: (session, text) => {
      const { lastReplyToHuman } = session.snapshot
      if (rebuild.applies(session)) memos.noteHuman(session.record.id, text, lastReplyToHuman)
      teams.noteHumanSend(session, text)
    },
    onRecorded: (session, event) => {
      concierge.noteEvent(session, event)
      rebuild.noteEvent(session, event)
      teams.noteEvent(session, event)
    },
    onPermissionRequest: (session, { requestId }) => {
      if (session.pendingQuestionsFor(requestId).length > 0) briefs.start(session, requestId)
      const { question } = session.card
      if (session.record.state === 'waiting_permission' && question !== null) {
        teams.team?.noteMemberStall(session, { kind: 'question', question })
      }
    },
  }
}

export function lifecycleSteps(hub: Orchestrator): LifecycleSteps {
  const { teams, runs } = hub.features
  return {
    started: () => [
      { onStarted: session => hub.context.learn(session) },
      { onStarted: session => hub.slashCommands.load(session) },
      {
        // Nothing else starts the setup of a new worktree.
        onStarted: (session, how) => {
          if (how === 'fresh') hub.repoSetup.start(session)
        },
      },
      {
        onStarted: (session, how) => {
          if (how === 'resumed') teams.team?.noteStarted(session)
        },
      },
    ],
    // What the application stopped itself is no loss.
    lost: () => [
      {
        onLost: ({ record }, { selfStopped, text }) => {
          if (!selfStopped) runs.noteLost(record.id, text)
        },
      },
      {
        onLost: (session, { selfStopped, kind }) => {
          if (selfStopped || kind !== 'exited') return
          teams.team?.noteMemberStall(session, { kind: 'exited' })
        },
      },
    ],
  }
}

export function turnSteps(hub: Orchestrator): TurnSteps {
  const { ciWatch, teams, compose, runs, concierge, overlap, rebuild, workStatus } = hub.features
  const { mail } = hub.deps
  const team = () => (teams.team ? [teams.team] : [])
  return {
    starters: () => [
      ciWatch,
      teams,
      compose,
      { onTurnStarted: ({ record }) => mail?.onTurnStarted(record.id) },
    ],
    holders: () => [ciWatch, ...team(), compose],
    listeners: () => [runs, concierge, ...team(), overlap, afterTurn(hub), rebuild, workStatus],
  }
}

/** Nobody waits for any of it. */
function afterTurn(hub: Orchestrator): TurnListener {
  const { deps, context, features } = hub
  return {
    onTurnEnded(session, { empty }) {
      if (empty) return
      const { record, driver } = session
      deps.keepShots?.(record).catch(error => console.warn('Could not keep screenshots', error))
      context.learn(session)
      if (driver) deps.accounts.refreshUsage(record.accountId ?? DEFAULT_ACCOUNT_ID, driver)
      features.digest.runCardSummary(session, hub.accountEnvOf(session))
    },
  }
}

/** What a card summary says of its own progress and result. */
export interface DigestUpdate {
  statusLine?: string
  checklist?: CardData['checklist']
  formatting: boolean
  summarizing?: boolean
}

/** A line that says why the session stopped or didn't start stays, whatever the summary says. */
export function applyDigestUpdate(card: CardData, update: DigestUpdate): void {
  const { statusLine, ...rest } = update
  const own = ['', t.digest.formatting, t.digest.formattingFailed]
  if (statusLine !== undefined && own.includes(card.statusLine)) card.statusLine = statusLine
  Object.assign(card, rest)
}
