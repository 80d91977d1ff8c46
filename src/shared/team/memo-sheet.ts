import { t } from '../i18n'
import { asRecord, isOneOf } from '../read'
import type { MemoView } from './memo'

/** One thing that was promised, decided or asked for. */
export interface Memo extends MemoView {
  /** Null while it is open. */
  doneAt: number | null
  doneNote: string | null
}

/** The memos of one session. A number is given once. */
export interface MemoSheet {
  next: number
  items: Memo[]
}

type NewMemo = Pick<Memo, 'text' | 'with' | 'due' | 'source' | 'replyTo'>

export function emptySheet(): MemoSheet {
  return { next: 1, items: [] }
}

export function openMemos({ items }: MemoSheet): Memo[] {
  return items.filter(({ doneAt }) => doneAt === null)
}

export function toMemoView({ doneAt, doneNote, ...view }: Memo): MemoView {
  return view
}

export function addMemo({ next, items }: MemoSheet, input: NewMemo, now: number): MemoSheet {
  const memo = { no: next, ...input, createdAt: now, doneAt: null, doneNote: null }
  return { next: next + 1, items: [...items, memo] }
}

/** Whoever leads the team from now on owes what is open. */
export function moveOpen(from: MemoSheet, to: MemoSheet): { from: MemoSheet; to: MemoSheet } {
  const moved = openMemos(from).map((memo, index) => ({ ...memo, no: to.next + index }))
  return {
    from: { next: from.next, items: from.items.filter(({ doneAt }) => doneAt !== null) },
    to: { next: to.next + moved.length, items: [...to.items, ...moved] },
  }
}

/** A short answer, as "ok", means nothing without what it answers. */
export function replyToOf(text: string, lastReply: string | null): string | null {
  const { maxText, tail } = t.rebuild.memo.replyTo
  if (text.trim().length > maxText) return null
  const reply = (lastReply ?? '').replace(/\s+/g, ' ').trim()
  if (reply === '') return null
  return reply.length > tail ? `…${reply.slice(-tail)}` : reply
}

export function usableSheet(value: unknown): MemoSheet | null {
  const { next, items } = asRecord(value)
  if (!Array.isArray(items)) return null
  const usable = items.flatMap(item => usableMemo(item) ?? [])
  const first = typeof next === 'number' && Number.isInteger(next) ? next : 1
  return { next: Math.max(first, ...usable.map(({ no }) => no + 1)), items: usable }
}

function usableMemo(value: unknown): Memo | null {
  const row = asRecord(value)
  const { no, text, source, createdAt, doneAt = null } = row
  const { with: peer = null, due = null, doneNote = null, replyTo = null } = row
  const isNumbered = typeof no === 'number' && Number.isInteger(no) && no > 0
  const isKnown = typeof text === 'string' && isOneOf(['human', 'ai'], source)
  const isDated = [createdAt, doneAt ?? 0].every(time => typeof time === 'number')
  const facts = { with: peer, due, doneNote, replyTo }
  const areTexts = Object.values(facts).every(fact => fact === null || typeof fact === 'string')
  if (!isNumbered || !isKnown || !isDated || !areTexts) return null
  return { no, text, source, createdAt, doneAt, ...facts } as Memo
}
