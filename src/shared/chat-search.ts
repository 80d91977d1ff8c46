import { splitAttachments } from './attachments'
import { fold, foldQuery } from './fold-text'
import type { GrowingList } from './growing-list'
import { clipLongText } from './long-text'
import type { ChatItem } from './session/chat-item'

/** "open": seen once the row is opened; "clipped": in the hidden rest of a long instruction. */
type Reveal = 'shown' | 'open' | 'clipped'

export interface ChatHit {
  itemId: string
  /** The item's place in the conversation. */
  at: number
  /** Its number among the hits of its item, in the order in which the row draws its texts. */
  nth: number
  reveal: Reveal
}

export interface SearchResult {
  hits: ChatHit[]
  /** There are more. */
  capped: boolean
}

/** One Japanese character can have ten times as many, and nobody steps through them. */
export const HIT_LIMIT = 5000

interface Field {
  text: string
  reveal: Reveal
}

/** How a Markdown text reads once it is drawn. */
type MarkdownText = (source: string) => string

const SEARCHED = new Set<ChatItem['kind']>([
  'user',
  'assistant',
  'notice',
  'team-letter',
  'tool',
  'shell',
])

/** Whatever stands in any other row must not be marked as found: nobody could step to it. */
export function isSearched({ kind }: ChatItem): boolean {
  return SEARCHED.has(kind)
}

/**
 * What is searched of a row. Fixed sentences and whatever the application itself sent are left out,
 * and so are questions: their card draws words that aren't in the data, in an order that changes.
 */
function fieldsOf(item: ChatItem, markdownText: MarkdownText): Field[] {
  switch (item.kind) {
    case 'user': {
      const { body } = splitAttachments(item.text)
      const head = clipLongText(body)?.head
      if (head === undefined) return [{ text: body, reveal: 'shown' }]
      return [
        { text: head, reveal: 'shown' },
        { text: body.slice(head.length), reveal: 'clipped' },
      ]
    }
    case 'assistant':
      return [{ text: markdownText(item.text), reveal: 'shown' }]
    case 'notice':
      return [{ text: item.markdown ? markdownText(item.text) : item.text, reveal: 'shown' }]
    case 'team-letter':
      return [{ text: markdownText(item.letter.text), reveal: 'shown' }]
    case 'tool':
      return [
        { text: item.label, reveal: 'shown' },
        { text: item.detail, reveal: 'open' },
      ]
    case 'shell':
      return [
        { text: item.command, reveal: 'shown' },
        { text: item.output, reveal: 'open' },
      ]
    default:
      return []
  }
}

/**
 * Finds a text in a conversation that grows. Rows are folded once, and an unchanged part of the list
 * is searched once for a query: a letter more, or a row more, costs little however long it is.
 */
export class ChatSearchIndex {
  readonly #markdownText: MarkdownText
  readonly #limit: number
  readonly #folded = new WeakMap<ChatItem, Field[]>()
  #query = ''
  /** Of the query above, by part of the list. */
  #found = new WeakMap<readonly ChatItem[], ChatHit[]>()

  constructor(markdownText: MarkdownText, limit = HIT_LIMIT) {
    this.#markdownText = markdownText
    this.#limit = limit
  }

  /** Folds rows ahead of the first search, from a place on and for so long; says how far it came. */
  warm(items: GrowingList<ChatItem>, from: number, budgetMs: number): number {
    const until = Date.now() + budgetMs
    let at = from
    while (at < items.length && Date.now() < until) {
      this.#fieldsOf(items.at(at)!)
      at += 1
    }
    return at
  }

  /** `leftOut`: the ids of items that can't be shown. */
  search(
    items: GrowingList<ChatItem>,
    query: string,
    leftOut: ReadonlySet<string> = new Set(),
  ): SearchResult {
    const folded = foldQuery(query)
    if (folded !== this.#query) {
      this.#query = folded
      this.#found = new WeakMap()
    }
    const hits: ChatHit[] = []
    if (folded === '') return { hits, capped: false }
    let first = 0
    for (const part of items.parts) {
      let found = this.#found.get(part)
      if (!found) {
        found = this.#searchPart(part, first, folded)
        this.#found.set(part, found)
      }
      for (const hit of found) {
        if (leftOut.has(hit.itemId)) continue
        if (hits.length === this.#limit) return { hits, capped: true }
        hits.push(hit)
      }
      first += part.length
    }
    return { hits, capped: false }
  }

  /** At most one more than are shown: that one tells of the rest. */
  #searchPart(part: readonly ChatItem[], first: number, query: string): ChatHit[] {
    const hits: ChatHit[] = []
    for (const [i, item] of part.entries()) {
      let nth = 0
      for (const { text, reveal } of this.#fieldsOf(item)) {
        let found = text.indexOf(query)
        while (found >= 0) {
          hits.push({ itemId: item.id, at: first + i, nth, reveal })
          if (hits.length > this.#limit) return hits
          nth += 1
          found = text.indexOf(query, found + query.length)
        }
      }
    }
    return hits
  }

  #fieldsOf(item: ChatItem): Field[] {
    let fields = this.#folded.get(item)
    if (!fields) {
      fields = fieldsOf(item, this.#markdownText).map(({ text, reveal }) => ({
        text: fold(text).text,
        reveal,
      }))
      this.#folded.set(item, fields)
    }
    return fields
  }
}
