import { GrowingList } from './growing-list'
import { t } from './i18n'
import type { ChatItem } from './session/chat-item'
import type { LetterRole } from './session/events'

type FoldKind = 'tool' | 'team' | 'team-letter'

/** Letters that wait for the user or tell something to them. */
const HUMAN_LETTERS = new Set<LetterRole>(['status', 'policy', 'question', 'approval'])

/** The call by which `claude` asks the user. */
const ASK_TOOL = 'AskUserQuestion'

/** As what an item is counted in a folded run; null for one that is always read by itself. */
export function foldKindOf(item: ChatItem): FoldKind | null {
  switch (item.kind) {
    case 'tool':
    case 'team':
      return item.kind
    case 'team-letter':
      return HUMAN_LETTERS.has(item.letter.role) ? null : item.kind
    default:
      return null
  }
}

/** What a run consists of, in the order in which each kind first came. */
export function foldLabel(items: readonly ChatItem[]): string {
  const counts = new Map<FoldKind, number>()
  for (const item of items) {
    const kind = foldKindOf(item)
    if (kind) counts.set(kind, (counts.get(kind) ?? 0) + 1)
  }
  const texts = t.nextChat.fold
  return [...counts].map(([kind, count]) => texts[kind](count)).join(texts.joiner)
}

export interface FoldedChat {
  /** The places at which rows begin; each reaches to the next one. */
  starts: GrowingList<number>
  /** The ids of calls that stand in no row: the card of their question says it all. */
  leftOut: ReadonlySet<string>
}

/**
 * Folds a conversation that grows: calls and letters with nothing else between them share a row. Only
 * its end is read again, because items keep their kind and their place.
 */
export class ChatFolder {
  #items = GrowingList.of<ChatItem>()
  /** The rows that no later item can change. */
  #settled = GrowingList.of<number>()
  /** Where the first of the others begins. */
  #from = 0
  #leftOut: ReadonlySet<string> = new Set()

  fold(items: GrowingList<ChatItem>): FoldedChat {
    const goesOn = items.length >= this.#items.length && items.at(0) === this.#items.at(0)
    if (!goesOn) {
      this.#settled = GrowingList.of()
      this.#from = 0
      this.#leftOut = new Set()
    }
    this.#items = items

    const end = items.slice(this.#from)
    const asking = this.#leaveOutAsked(end)
    const starts = this.#startsOf(end)
    const folded = { starts: this.#settled.append(starts), leftOut: this.#leftOut }

    // The last run may go on, and a question may still take away its call.
    const settled = starts.findLastIndex(start => start <= asking)
    if (settled > 0) {
      this.#settled = this.#settled.append(starts.slice(0, settled))
      this.#from = starts[settled]!
    }
    return folded
  }

  /** Answers the place of the first call whose question may still come. */
  #leaveOutAsked(end: ChatItem[]): number {
    const asked: string[] = []
    let asking: number[] = []
    for (const [at, item] of end.entries()) {
      if (item.kind === 'tool' && item.name === ASK_TOOL) asking.push(at)
      if (item.kind === 'question') asked.push(...asking.map(call => end[call]!.id))
      if (['question', 'user', 'host'].includes(item.kind)) asking = []
    }
    if (asked.length > 0) this.#leftOut = new Set([...this.#leftOut, ...asked])
    return this.#from + (asking[0] ?? end.length)
  }

  #startsOf(end: ChatItem[]): number[] {
    const starts: number[] = []
    let inRun = false
    for (const [at, item] of end.entries()) {
      if (this.#leftOut.has(item.id)) continue
      const folds = foldKindOf(item) !== null
      if (!folds || !inRun) starts.push(this.#from + at)
      inRun = folds
    }
    return starts
  }
}
