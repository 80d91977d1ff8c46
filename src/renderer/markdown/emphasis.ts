import type { MarkdownInline } from './markdown'

/** A run of "*", "_" or "~". */
export interface Run {
  sign: string
  count: number
  opens: boolean
  closes: boolean
}

/** What has been read since a run that may still be closed. */
interface Frame {
  run: Run | null
  /** How many signs it was written with. */
  written: number
  parts: MarkdownInline[]
  /** How deep these are nested. */
  depth: number
}

/** Deeper ones are shown as they are written: drawing them would never end. */
const MAX_DEPTH = 12

const SPACE = /\s/
const PUNCTUATION = /[\p{P}\p{S}]/u
/** Japanese and Chinese put no blank between a word and what is marked in it. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]/u

type Kind = 'space' | 'punctuation' | 'unspaced' | 'letter'

/** Those of a text's marks are mostly the same few. */
const kinds = new Map<string, Kind>()

function kindAt(text: string, at: number): Kind {
  const character = text[at]
  if (character === undefined) return 'space'
  let kind = kinds.get(character)
  if (kind === undefined) {
    kind = readKind(character)
    if (kinds.size < 1000) kinds.set(character, kind)
  }
  return kind
}

function readKind(character: string): Kind {
  if (SPACE.test(character)) return 'space'
  if (PUNCTUATION.test(character)) return 'punctuation'
  return UNSPACED.test(character) ? 'unspaced' : 'letter'
}

/** Whether a run can open or close what it marks, by the characters around it. */
export function runAt(text: string, at: number, end: number): Run {
  const sign = text[at]!
  const count = end - at
  const before = kindAt(text, at - 1)
  const after = kindAt(text, end)
  const left = after !== 'space' && (after !== 'punctuation' || before !== 'letter')
  const right = before !== 'space' && (before !== 'punctuation' || after !== 'letter')
  if (sign === '~') return { sign, count, opens: left && count === 2, closes: right && count === 2 }
  if (sign === '*') return { sign, count, opens: left, closes: right }
  // "snake_case" holds no mark.
  const isInner = (kind: Kind) => kind === 'letter' || kind === 'unspaced'
  return { sign, count, opens: left && !isInner(before), closes: right && !isInner(after) }
}

/**
 * Joins runs and what stands between them. A closing run looks back for the one that opened it, and never
 * twice at those that it has found not to fit.
 */
export function joinMarks(items: (MarkdownInline | Run)[]): MarkdownInline[] {
  const frames: Frame[] = [{ run: null, written: 0, parts: [], depth: 0 }]
  /** By kind of run: from this frame down, none is open that it could close. */
  const floors = new Int32Array(KINDS)
  const top = () => frames[frames.length - 1]!

  for (const item of items) {
    if (!('sign' in item)) {
      push(top().parts, item)
      continue
    }
    const run = { ...item }
    while (run.closes && run.count > 0) {
      const kind = kindOf(run, item.count)
      const at = findOpener(run, item.count, floors[kind]!)
      if (at < 0) {
        floors[kind] = frames.length - 1
        break
      }
      close(at, run)
    }
    if (run.count === 0) continue
    if (run.opens) frames.push({ run, written: item.count, parts: [], depth: 0 })
    else push(top().parts, signsOf(run))
  }
  fold(0)
  return top().parts

  function findOpener(run: Run, written: number, floor: number): number {
    for (let at = frames.length - 1; at > floor; at--) {
      const { run: opener, written: first } = frames[at]!
      if (opener?.sign !== run.sign) continue
      // "**a*b**": where one side could do both, their sum decides.
      const isOdd = (run.opens || opener.closes) && (first + written) % 3 === 0
      if (!isOdd || (first % 3 === 0 && written % 3 === 0)) return at
    }
    return -1
  }

  function close(at: number, run: Run): void {
    fold(at)
    const frame = frames[at]!
    const opener = frame.run!
    const used = Math.min(opener.count, run.count) >= 2 ? 2 : 1
    const kind = run.sign === '~' ? 'struck' : used === 2 ? 'bold' : 'italic'
    opener.count -= used
    run.count -= used
    const { depth, parts } = frame
    if (depth >= MAX_DEPTH) {
      const signs = signsOf({ ...run, count: used })
      frame.parts = [signs]
      for (const part of parts) push(frame.parts, part)
      push(frame.parts, signs)
    } else if (parts.length > 0) {
      frame.parts = [{ kind, inlines: parts }]
      frame.depth = depth + 1
    }
    if (opener.count > 0) return
    frames.pop()
    lower(frames.length - 1)
    keep(frame)
  }

  /** Takes the frames above this one for text. */
  function fold(at: number): void {
    const above = frames.splice(at + 1)
    for (const frame of above) {
      push(top().parts, signsOf(frame.run!))
      keep(frame)
    }
    lower(at)
  }

  /** Frames above this one are new. */
  function lower(to: number): void {
    for (let kind = 0; kind < KINDS; kind++) if (floors[kind]! > to) floors[kind] = to
  }

  function keep({ parts, depth }: Frame): void {
    const below = top()
    for (const part of parts) push(below.parts, part)
    below.depth = Math.max(below.depth, depth)
  }
}

const SIGNS = '*_~'
const KINDS = SIGNS.length * 6

/** Runs of one kind fit the same openers. */
function kindOf({ sign, opens }: Run, written: number): number {
  return SIGNS.indexOf(sign) * 6 + (opens ? 3 : 0) + (written % 3)
}

function signsOf({ sign, count }: Run): MarkdownInline {
  return { kind: 'text', text: sign.repeat(count) }
}

/** Two texts in a row are one. */
export function push(parts: MarkdownInline[], part: MarkdownInline): void {
  const last = parts[parts.length - 1]
  if (part.kind === 'text' && last?.kind === 'text') {
    parts[parts.length - 1] = { kind: 'text', text: last.text + part.text }
  } else if (part.kind !== 'text' || part.text !== '') parts.push(part)
}
