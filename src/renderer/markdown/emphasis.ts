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

/** Whether a run can open or close what it marks, by the characters around it. */
export function runAt(text: string, at: number, end: number): Run {
  const sign = text[at]!
  const before = at === 0 ? ' ' : lastCharacter(text, at)
  const after = end === text.length ? ' ' : String.fromCodePoint(text.codePointAt(end)!)
  const isOuter = (one: string) => SPACE.test(one) || PUNCTUATION.test(one) || UNSPACED.test(one)
  const left = !SPACE.test(after) && (!PUNCTUATION.test(after) || isOuter(before))
  const right = !SPACE.test(before) && (!PUNCTUATION.test(before) || isOuter(after))
  const count = end - at
  if (sign === '~') return { sign, count, opens: left && count === 2, closes: right && count === 2 }
  if (sign === '*') return { sign, count, opens: left, closes: right }
  // "snake_case" holds no mark.
  const isInner = (one: string) => !SPACE.test(one) && !PUNCTUATION.test(one)
  return { sign, count, opens: left && !isInner(before), closes: right && !isInner(after) }
}

function lastCharacter(text: string, end: number): string {
  const isPair = end > 1 && /[\udc00-\udfff]/.test(text[end - 1]!)
  return text.slice(end - (isPair ? 2 : 1), end)
}

/**
 * Joins runs and what stands between them. A closing run looks back for the one that opened it, and never
 * twice at those that it has found not to fit.
 */
export function joinMarks(items: (MarkdownInline | Run)[]): MarkdownInline[] {
  const frames: Frame[] = [{ run: null, written: 0, parts: [], depth: 0 }]
  /** Under this frame no run of the kind is open. */
  const floors = new Map<string, number>()
  const top = () => frames[frames.length - 1]!

  for (const item of items) {
    if (!('sign' in item)) {
      push(top().parts, item)
      continue
    }
    const run = { ...item }
    while (run.closes && run.count > 0) {
      const kind = `${run.sign}${run.opens}${item.count % 3}`
      const at = findOpener(run, item.count, floors.get(kind) ?? 0)
      if (at < 0) {
        floors.set(kind, frames.length - 1)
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
    for (const [kind, floor] of floors) if (floor > to) floors.set(kind, to)
  }

  function keep({ parts, depth }: Frame): void {
    const below = top()
    for (const part of parts) push(below.parts, part)
    below.depth = Math.max(below.depth, depth)
  }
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
