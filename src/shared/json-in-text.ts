import { parseJson } from './read'

/** Characters read in all, or twice a longer text. Without a limit, hostile text costs quadratic time. */
const MAX_WORK = 3_000_000

/**
 * The first value that the reader accepts from a JSON object somewhere in a model's answer. Asked
 * for JSON only, a model still writes sentences around it, with braces of their own, and breaks
 * lines inside long strings.
 */
export function parseJsonObject<T>(text: string, read: (value: unknown) => T | null): T | null {
  let left = Math.max(MAX_WORK, 2 * text.length)
  for (let start = text.indexOf('{'); start >= 0; start = text.indexOf('{', start + 1)) {
    const end = endOfObject(text, start)
    left -= (end ?? text.length) - start
    if (left < 0) return null
    if (end === null) continue
    const object = text.slice(start, end)
    const value = parseJson(object) ?? parseJson(escapeRawControls(object))
    const wanted = value === undefined ? null : read(value)
    if (wanted !== null) return wanted
  }
  return null
}

/** Behind the brace that closes the one at `start`; null when none does. */
function endOfObject(text: string, start: number): number | null {
  let depth = 0
  let inString = false
  for (let at = start; at < text.length; at++) {
    const char = text[at]
    if (char === '"') inString = !inString
    else if (inString && char === '\\') at++
    else if (!inString && char === '{') depth++
    else if (!inString && char === '}' && --depth === 0) return at + 1
  }
  return null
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
