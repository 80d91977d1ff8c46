import { t } from '../i18n'
import type { EventKind, SessionEvent } from './events'
import { saysEnded } from './notices'
import { choicesIn, parseQuestions, type Question } from './questions'

/**
 * What `claude` asked when its process ended. A resumed conversation leaves out calls that have no result,
 * so it knows nothing of them.
 */
export interface LostQuestions {
  /** By the id of their request, while they are open. */
  open: Record<string, Question[]>
  lost: Question[]
  /** They went along with the person's last words. */
  told: boolean
}

export const NONE_LOST: LostQuestions = { open: {}, lost: [], told: false }

const ANSWERS: EventKind[] = ['assistant_text', 'assistant_thinking', 'tool_use']

export function followQuestions(state: LostQuestions, event: SessionEvent): LostQuestions {
  switch (event.kind) {
    case 'init':
      return { ...state, open: {} }
    case 'permission_request': {
      const asked = parseQuestions(event.input)
      if (asked.length === 0) return state
      return { ...state, open: { ...state.open, [event.requestId]: asked } }
    }
    case 'permission_response':
    case 'permission_cancel': {
      const { [event.requestId]: asked, ...open } = state.open
      if (!asked) return state
      const isLost = event.kind === 'permission_cancel' && event.lost === true
      return isLost ? { open, lost: [...state.lost, ...asked], told: false } : { ...state, open }
    }
    case 'user_echo':
    case 'concierge_asked': {
      const isOwn = event.kind === 'user_echo' && (event.via !== undefined || event.command)
      return state.lost.length === 0 || isOwn ? state : { ...state, told: true }
    }
    case 'notice':
      return state.told && saysEnded(event) ? { ...state, told: false } : state
    default:
      return state.told && ANSWERS.includes(event.kind)
        ? { ...state, lost: [], told: false }
        : state
  }
}

/** What is to go along with the person's next words; null for nothing. */
export function untoldQuestions({ lost, told }: LostQuestions): string | null {
  if (told || lost.length === 0) return null
  const asked = lost.map(question => `${question.question}\n${choicesIn(question)}`)
  return t.prompt.lostQuestions(asked.join('\n\n'))
}
