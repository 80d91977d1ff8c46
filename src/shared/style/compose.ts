import { inEveryLocale, t } from '../i18n'
import { quoted, unquoted } from '../outside-text'
import { countChars, countSentences, isBullet } from './counting'

/** What a session knows of a text that it wants to have written. Absent parts are empty. */
export interface ComposeMaterial {
  to: string
  want: string
  facts: string
  /** The other person's latest message, when the text answers one. */
  latest: string
  note: string
}

/** Two drafts to choose from, under one line that says what they are about. */
export interface ComposeDraft {
  summary: string
  main: string
  alt: string
}

type Which = 'main' | 'alt'
export type DraftIssue =
  | { kind: 'sentences'; which: Which; count: number }
  | { kind: 'bullets'; which: Which }
  | { kind: 'length'; which: Which; chars: number; limit: number }

/** "shape": it couldn't be read as a draft at all. */
export type DraftIssues = DraftIssue[] | 'shape'

const MAX_SENTENCES = 4
/** Also in reply to a shorter message. */
const MIN_LENGTH_LIMIT = 40

type Field = keyof ComposeMaterial
const FENCE = /^\s*```/

/** Sessions may have learned the headings in another language than the one in force. */
function labelKeys(): Map<string, Field> {
  const rows = inEveryLocale(d => Object.entries(d.style.compose.labels)).flat()
  return new Map(rows.map(([field, label]) => [label.toLowerCase(), field as Field]))
}

/** Whatever stands under no known heading is what the person wants to say. */
export function readMaterial(body: string): ComposeMaterial {
  const labels = labelKeys()
  const lines: Record<Field, string[]> = { to: [], want: [], facts: [], latest: [], note: [] }
  let field: Field = 'want'
  for (const line of body.split('\n')) {
    const heading = /^#{1,3}\s*(?=\S)(.*)$/s.exec(line)?.[1]
    const named = heading === undefined ? undefined : labels.get(heading.trimEnd().toLowerCase())
    if (named) field = named
    else lines[field].push(line)
  }
  const textOf = (field: Field) => lines[field].join('\n').trim()
  return {
    to: textOf('to'),
    want: textOf('want'),
    facts: textOf('facts'),
    // Quoted, a line of it that looks like a heading doesn't begin the person's own words.
    latest: unquoted(textOf('latest')),
    note: textOf('note'),
  }
}

/** For the writer, in the language in force. */
export function materialText(material: ComposeMaterial): string {
  const labels = Object.entries(t.style.compose.labels) as [Field, string][]
  return labels
    .filter(([field]) => material[field] !== '')
    .map(([field, label]) => {
      const text = material[field]
      return `## ${label}\n${field === 'latest' ? quoted(text) : text}`
    })
    .join('\n\n')
}

/** Null: not the shape that was asked for. Never takes one draft for the other. */
export function readDraft(text: string): ComposeDraft | null {
  const lines = text.split('\n')
  const words = lines.map(headingWord)
  const lineOf = (which: Which) => {
    const names = inEveryLocale(d => d.style.compose.headings[which].toLowerCase())
    return words.findIndex(word => names.includes(word))
  }
  const [main, alt] = [lineOf('main'), lineOf('alt')]
  if (main < 0 || alt < 0) return null
  const mainText = blockAfter(lines, main, alt > main ? alt : lines.length)
  const altText = blockAfter(lines, alt, main > alt ? main : lines.length)
  // An empty draft is nothing to send.
  if (!mainText || !altText) return null
  const summary = lines
    .slice(0, Math.min(main, alt))
    .map(line => line.replaceAll('**', '').trim())
    .find(line => line !== '')
  return { summary: summary ?? '', main: mainText, alt: altText }
}

/** "**Main**", "## Main" and "Main:" are all the same heading. */
function headingWord(line: string): string {
  return line
    .replace(/[*#:：]/g, '')
    .trim()
    .toLowerCase()
}

/** The first code block that begins after one line and before another. */
function blockAfter(lines: string[], from: number, until: number): string | null {
  const isFence = (line: string) => FENCE.test(line)
  const open = lines.slice(from + 1, until).findIndex(isFence)
  if (open < 0) return null
  const inside = lines.slice(from + 1 + open + 1)
  const close = inside.findIndex(isFence)
  return close < 0 ? null : inside.slice(0, close).join('\n').trim()
}

/** `latest`: the message that is answered, which no answer should be longer than. */
export function checkDraft(draft: ComposeDraft, latest: string | null): DraftIssue[] {
  const limit = latest?.trim() ? Math.max(countChars(latest), MIN_LENGTH_LIMIT) : null
  return (['main', 'alt'] as const).flatMap(which => {
    const text = draft[which]
    const issues: DraftIssue[] = []
    const count = countSentences(text)
    if (count > MAX_SENTENCES) issues.push({ kind: 'sentences', which, count })
    if (text.split('\n').some(isBullet)) issues.push({ kind: 'bullets', which })
    const chars = countChars(text)
    if (limit !== null && chars > limit) issues.push({ kind: 'length', which, chars, limit })
    return issues
  })
}

export function issueLines(issues: DraftIssues): string {
  const { issue: texts, which: names } = t.style.compose
  if (issues === 'shape') return texts.shape
  const lineOf = (issue: DraftIssue) => {
    const name = names[issue.which]
    switch (issue.kind) {
      case 'sentences':
        return texts.sentences(name, issue.count)
      case 'bullets':
        return texts.bullets(name)
      case 'length':
        return texts.length(name, issue.chars, issue.limit)
    }
  }
  return issues.map(lineOf).join('\n')
}

/** As the session passes it on to the person, who copies from it: nothing else is in it. */
export function draftText({ summary, main, alt }: ComposeDraft): string {
  const { headings } = t.style.compose
  const block = (heading: string, text: string) => [`**${heading}**`, '```', text, '```']
  return [summary, '', ...block(headings.main, main), '', ...block(headings.alt, alt)].join('\n')
}

/** Whoever passes a draft on may break its lines elsewhere. */
export function sameDraft(a: ComposeDraft, b: ComposeDraft): boolean {
  const bare = (text: string) => text.replace(/\s/g, '')
  return bare(a.main) === bare(b.main) && bare(a.alt) === bare(b.alt)
}
