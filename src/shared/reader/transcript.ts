import { t } from '../i18n'
import { fmtMinute } from '../numbers'
import { onOneLine, saying } from '../outside-text'
import type { ReadMessage } from './reader-spec'

/** Why a thread couldn't be read to its end. */
export type ReadStop = 'stalled' | 'timeout' | 'jumps'

/** What one read found, oldest first. */
export interface ReadOutcome {
  /** A whole thread, the screenful around one post, or the one shown when it was opened. */
  scope: 'thread' | 'around' | 'latest'
  messages: ReadMessage[]
  /** The time was up before the end. */
  partial: boolean
  /** How many posts a thread should have, its parent included. */
  expected: number | null
  stopped: ReadStop | null
}

interface TranscriptInput extends ReadOutcome {
  title: string
  /** The first conversation that this session reads: it tells the person what reading does. */
  first: boolean
  /** The post that the person pointed to, and what reads the thread that it may have begun. */
  linked?: { ts: string; threadLink: string } | null
}

/** Reads of one thread overlap. The latest one counts, but may have lost a sender on the way. */
export function mergeMessages(batches: ReadMessage[][]): ReadMessage[] {
  const posts = new Map<string, ReadMessage>()
  for (const post of batches.flat()) {
    if (post.ts === '') continue
    posts.set(post.ts, { ...post, who: post.who ?? posts.get(post.ts)?.who ?? null })
  }
  return [...posts.values()].sort((a, b) => Number(a.ts) - Number(b.ts))
}

/** "2026-11-23 17:42" in this Mac's time, or the empty text. */
export function stampOf(ts: string): string {
  if (!/^\d+(\.\d+)?$/.test(ts)) return ''
  const date = new Date(Number(ts) * 1000)
  return Number.isNaN(date.getTime()) ? '' : fmtMinute(date)
}

export function stoppedLine(count: number, stop: ReadStop): string {
  const { stopped, stopReason } = t.reader.transcript
  return stopped(count, stopReason[stop])
}

/** What a session gets to read: other people's words, and what to think of them. */
export function formatConversation(input: TranscriptInput): string {
  const { scope, messages, partial, expected, stopped, first, linked } = input
  const texts = t.reader.transcript
  const title = onOneLine(input.title)
  const count = messages.length
  return [
    texts.head,
    scope === 'thread' ? texts.titleThread(title) : texts.title(title),
    texts.range[scope](count),
    expected !== null && expected > count && texts.missing(expected),
    stopped && stoppedLine(count, stopped),
    partial && texts.partial,
    texts.care,
    first && texts.firstNotice,
    '---',
    ...rowsOf(messages, linked),
    '---',
  ]
    .filter(line => typeof line === 'string')
    .join('\n')
}

function rowsOf(messages: ReadMessage[], linked: TranscriptInput['linked']): string[] {
  const texts = t.reader.transcript
  // Who writes several posts in a row is named at the first one only.
  let lastWho = texts.unknownWho
  return messages.flatMap(({ ts, who, text, files, replies, notice }) => {
    if (!notice && who) lastWho = who
    const sender = notice ? texts.notice : onOneLine(lastWho)
    return [
      saying(`[${stampOf(ts)}] ${sender}`, text || texts.noText),
      ...(files.length > 0 ? [`  ${texts.files(files.map(onOneLine))}`] : []),
      ...(replies ? [`  ${repliesLine(onOneLine(replies), ts === linked?.ts && linked)}`] : []),
    ]
  })
}

function repliesLine(label: string, linked: false | { threadLink: string }): string {
  const texts = t.reader.transcript
  return linked ? texts.linkedReplies(label, linked.threadLink) : texts.replies(label)
}
