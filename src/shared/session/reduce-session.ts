import { t } from '../i18n'
import { activityLabel, toActivity } from './activity'
import { type BackgroundTask, isEmptyTurn, type SessionEvent } from './events'
import { reduceMailSends } from './mail-sends'
import { addTaskOutput, backgroundTask, settleTask, startTask } from './parallel-tasks'
import { shellBlock } from './shell-blocks'
import type { SessionSnapshot, SnapshotEntry } from './snapshot'
import { specTransition, specTriggerOf } from './spec-phase'
import { emptyStopWatch, reduceStop } from './stop-reason'

const MAX_ENTRIES = 200
const MAX_TAIL = 30

export function emptySnapshot(): SessionSnapshot {
  return {
    claudeSessionId: null,
    request: null,
    firstRequest: null,
    specPhase: 'none',
    specSheetFile: null,
    specDrift: null,
    entries: [],
    turnTexts: [],
    lastTurnText: '',
    lastAssistantText: '',
    lastReplyToHuman: '',
    rebuildTurn: false,
    activity: null,
    tail: [],
    backgroundTasks: [],
    parallel: { running: [], settled: [] },
    stop: emptyStopWatch(),
    shellBlocks: [],
    teamInbox: [],
    mailSends: [],
  }
}

/** The one fold of a session's events, live and at restore. It never changes what it is given. */
export function reduceSession(snapshot: SessionSnapshot, event: SessionEvent): SessionSnapshot {
  switch (event.kind) {
    // These wait for a later instruction or are only recorded: the session itself hasn't moved.
    case 'shell_started':
    case 'mail_written':
    case 'mail_organized':
    case 'premise_proposed':
    case 'premise_resolved':
    case 'instructions_changed':
      return snapshot
    case 'shell_done':
      return { ...snapshot, shellBlocks: [...snapshot.shellBlocks, shellBlock(event)] }
    case 'shell_delivered':
      return { ...snapshot, shellBlocks: [] }
    case 'team_queued':
      return { ...snapshot, teamInbox: [...snapshot.teamInbox, event.letter] }
    case 'team_delivered':
      return { ...snapshot, teamInbox: [] }
    case 'mail_send_asked':
    case 'mail_send_settled':
    case 'mail_send_uncertain':
    case 'mail_send_told':
      return { ...snapshot, mailSends: reduceMailSends(snapshot.mailSends, event) }
  }

  const tail = appended(snapshot.tail, event, MAX_TAIL)
  const activity = toActivity(tail)
  return {
    ...snapshot,
    ...changesOf(snapshot, event),
    tail,
    activity: activity && activityLabel(activity),
    stop: reduceStop(snapshot.stop, event),
  }
}

function changesOf(snapshot: SessionSnapshot, event: SessionEvent): Partial<SessionSnapshot> {
  const { entries, parallel, specPhase, turnTexts } = snapshot
  const addEntry = (entry: SnapshotEntry) => appended(entries, entry, MAX_ENTRIES)
  switch (event.kind) {
    case 'init':
      return { claudeSessionId: event.sessionId }
    case 'spec_started':
      return { specDrift: false }
    case 'spec_made':
      return {
        specPhase: specTransition(specPhase, snapshot.specDrift === true ? 'madeStale' : 'made'),
        specSheetFile: event.file ?? null,
        specDrift: null,
      }
    case 'spec_ended':
      return { specPhase: specTransition(specPhase, 'ended') }
    case 'concierge_asked':
      return { specPhase: specTransition(specPhase, 'requested') }
    case 'user_echo': {
      const { text } = event
      const { claudeSessionId } = snapshot
      return {
        request: text,
        firstRequest: snapshot.firstRequest ?? text,
        specPhase: specTransition(specPhase, specTriggerOf(text)),
        specDrift: snapshot.specDrift === null ? null : true,
        entries: addEntry({ kind: 'user_prompt', text, timestamp: null, claudeSessionId }),
      }
    }
    case 'assistant_text': {
      const { text } = event
      return {
        entries: addEntry({ kind: 'assistant_text', text }),
        turnTexts: [...turnTexts, text],
      }
    }
    case 'tool_use': {
      const { name, input } = event
      return {
        entries: addEntry({ kind: 'tool_use', name, inputJson: JSON.stringify(input ?? {}) }),
      }
    }
    case 'background_tasks':
      return { backgroundTasks: event.tasks.map(named) }
    case 'task_started': {
      const { task, backgrounded } = event
      return { parallel: startTask(parallel, { task: named(task), backgrounded }) }
    }
    case 'task_backgrounded':
      return { parallel: backgroundTask(parallel, event.taskId) }
    case 'task_settled':
      return { parallel: settleTask(parallel, event) }
    case 'task_output':
      return { parallel: addTaskOutput(parallel, event) }
    case 'result': {
      if (isEmptyTurn(event)) return {}
      const last = turnTexts.at(-1) ?? ''
      return {
        lastTurnText: turnTexts.join('\n'),
        lastAssistantText: last,
        lastReplyToHuman: snapshot.rebuildTurn ? snapshot.lastReplyToHuman : last,
        turnTexts: [],
        rebuildTurn: false,
      }
    }
    case 'context_rebuilt':
      return { rebuildTurn: true }
    default:
      return {}
  }
}

function named(task: BackgroundTask): BackgroundTask {
  return task.description ? task : { ...task, description: task.type || t.chat.task }
}

/** Keeps the newest `max` items. */
function appended<T>(list: T[], item: T, max: number): T[] {
  const next = list.length < max ? list.slice() : list.slice(list.length - max + 1)
  next.push(item)
  return next
}
