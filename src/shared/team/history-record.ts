import type { RecordedEvent, SessionEvent } from '../session/events'
import { lettersText } from './exchanges'

export type HistoryKind = 'human' | 'team' | 'reply' | 'tool' | 'result' | 'notice' | 'rebuild'

/** What a session can read of its earlier record; null for what isn't for reading. */
export function historyRecord(event: SessionEvent): { kind: HistoryKind; text: string } | null {
  switch (event.kind) {
    case 'user_echo':
    case 'concierge_asked':
      return { kind: 'human', text: event.text }
    case 'team_message':
      return { kind: 'team', text: lettersText(event.letters) }
    case 'assistant_text':
      return { kind: 'reply', text: event.text }
    case 'tool_use':
      return { kind: 'tool', text: `${event.name} ${JSON.stringify(event.input)}` }
    case 'tool_result':
      return { kind: 'result', text: event.content }
    case 'notice':
      return { kind: 'notice', text: event.text }
    case 'context_rebuilt':
      return { kind: 'rebuild', text: event.text }
    default:
      return null
  }
}

interface Hit {
  seq: number
  kind: HistoryKind
  excerpt: string
}

const MAX_HITS = 30
const AROUND = 100

const OWN_SEARCH = /\bvantrel\s+history\b/

/**
 * Looks through a record that is handed over part by part. Earlier searches aren't found, nor their
 * results, nor what a rebuilt conversation opened with: they only repeat the rest.
 */
export class HistorySearch {
  total = 0
  /** The newest ones, oldest first. */
  readonly hits: Hit[] = []
  private readonly searches = new Set<string>()
  private readonly pattern: RegExp

  constructor(words: string) {
    this.pattern = new RegExp(words.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&'), 'i')
  }

  look(part: RecordedEvent[]): void {
    for (const { seq, event } of part) {
      if (this.isSearch(event)) continue
      const record = historyRecord(event)
      if (!record || record.kind === 'rebuild') continue
      const { kind, text } = record
      const found = this.pattern.exec(text)
      if (!found) continue
      this.total++
      if (this.hits.length === MAX_HITS) this.hits.shift()
      this.hits.push({ seq, kind, excerpt: excerptOf(text, found.index, found[0].length) })
    }
  }

  private isSearch(event: SessionEvent): boolean {
    if (event.kind === 'tool_result') return this.searches.has(event.toolUseId)
    if (event.kind !== 'tool_use') return false
    const { command } = (event.input ?? {}) as { command?: unknown }
    if (typeof command !== 'string' || !OWN_SEARCH.test(command)) return false
    this.searches.add(event.id)
    return true
  }
}

function excerptOf(text: string, at: number, length: number): string {
  const [from, to] = [Math.max(0, at - AROUND), at + length + AROUND]
  const part = wholeCharacters(text.slice(from, to)).replace(/\s+/g, ' ').trim()
  return `${from > 0 ? '…' : ''}${part}${to < text.length ? '…' : ''}`
}

/** Without the half of one at either end. */
function wholeCharacters(text: string): string {
  return text.replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '')
}
