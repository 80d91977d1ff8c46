import { codeIn, toStretches } from '../fenced-text'
import { inEveryLocale, t } from '../i18n'
import { fenced } from '../i18n/fenced'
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

/** Null: not the shape that was asked for. Never takes one draft for the other, nor a part for the whole. */
export function readDraft(text: string): ComposeDraft | null {
  const headings = draftHeadings()
  const blocks: Partial<Record<Which, (string | null)[]>> = {}
  let summary = ''
  let under: Which | null = null
  for (const stretch of toStretches(text)) {
    if (stretch.code) {
      if (under) blocks[under]?.push(codeIn(stretch))
      continue
    }
    for (const line of stretch.lines) {
      const which = headings.get(headingWord(line))
      if (which && !blocks[which]) {
        under = which
        blocks[which] = []
      } else if (!under) summary ||= line.replaceAll('**', '').trim()
    }
  }
  const [main, alt] = [blocks.main, blocks.alt].map(found => {
    // A second one under the same heading: the fences of the first were too short for the code in it.
    return found?.length === 1 ? found[0]?.trim() : null
  })
  // An empty draft is nothing to send.
  return main && alt ? { summary, main, alt } : null
}

function draftHeadings(): Map<string, Which> {
  const rows = inEveryLocale(d => Object.entries(d.style.compose.headings)).flat()
  return new Map(rows.map(([which, heading]) => [heading.toLowerCase(), which as Which]))
}

/** "**Main**", "## Main" and "Main:" are all the same heading. */
function headingWord(line: string): string {
  return line
    .replace(/[*#:：]/g, '')
    .trim()
    .toLowerCase()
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
  const block = (heading: string, text: string) => [`**${heading}**`, fenced(text)]
  return [summary, '', ...block(headings.main, main), '', ...block(headings.alt, alt)].join('\n')
}

/** Whoever passes a draft on may break its lines elsewhere. */
export function sameDraft(a: ComposeDraft, b: ComposeDraft): boolean {
  const bare = (text: string) => text.replace(/\s/g, '')
  return bare(a.main) === bare(b.main) && bare(a.alt) === bare(b.alt)
}
