import { parseJson } from '../../shared/read'

/** Deeper than the text around an answer nests; without a limit, hostile text costs quadratic time. */
const MAX_DEPTH = 16

/**
 * The first value that the reader accepts from a JSON object somewhere in a model's answer. Asked
 * for JSON only, a model still writes sentences around it, with braces of their own, and breaks
 * lines inside long strings.
 */
export function parseJsonObject<T>(text: string, read: (value: unknown) => T | null): T | null {
  let effort = text.length * MAX_DEPTH
  let parsedUntil = 0
  for (const { start, end } of balancedObjects(text)) {
    if (end === null || start < parsedUntil) continue
    effort -= end - start
    if (effort < 0) return null
    const object = text.slice(start, end)
    const value = parseJson(object) ?? parseJson(escapeRawControls(object))
    if (value === undefined) continue
    for (const found of objectsIn(value)) {
      const wanted = read(found)
      if (wanted !== null) return wanted
    }
    parsedUntil = end
  }
  return null
}

/** A parsed object and those inside it, in the order in which they were written. */
function* objectsIn(value: unknown): Generator<object> {
  const waiting = [value]
  while (waiting.length > 0) {
    const next = waiting.pop()
    if (typeof next !== 'object' || next === null) continue
    if (!Array.isArray(next)) yield next
    for (const inner of Object.values(next).reverse()) waiting.push(inner)
  }
}

interface Brace {
  start: number
  /** Behind the brace that closes it; null when none does. */
  end: number | null
  escaped: boolean
}

/**
 * Every opening brace and the end of its object. Each begins a reading of its own, outside of any
 * string. Two readings differ only in what they take for a string, and that hangs on the quotes
 * between their beginnings: so there are two kinds of braces, and each kind closes its own.
 */
function balancedObjects(text: string): Brace[] {
  const braces: Brace[] = []
  const open: [Brace[], Brace[]] = [[], []]
  let kind: 0 | 1 = 0
  let escaped = false
  for (let at = 0; at < text.length; at++) {
    const char = text[at]
    if (char === '{') {
      const brace = { start: at, end: null, escaped }
      braces.push(brace)
      open[kind].push(brace)
    } else if (char === '"' && !escaped) {
      kind = kind === 0 ? 1 : 0
    } else if (char === '}' && !escaped) {
      // A brace behind a backslash counts only in its own reading, so it ends with the one around.
      let brace: Brace | undefined
      do {
        brace = open[kind].pop()
        if (brace) brace.end = at + 1
      } while (brace?.escaped)
    }
    escaped = char === '\\' && !escaped
  }
  return braces
}

const ESCAPES = new Map([
  ['\n', '\\n'],
  ['\r', '\\r'],
  ['\t', '\\t'],
])

/** Writes the line breaks and tabs inside strings the way JSON wants them. */
function escapeRawControls(json: string): string {
  let inString = false
  return json.replace(/\\.|["\n\r\t]/gs, found => {
    if (found === '"') inString = !inString
    return inString ? (ESCAPES.get(found) ?? found) : found
  })
}
