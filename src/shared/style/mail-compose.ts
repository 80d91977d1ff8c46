import { t } from '../i18n'
import { fenced } from '../i18n/fenced'
import { countChars, countSentences, isBullet, withoutBullet } from './counting'

export interface MailComposeDraft {
  subject: string
  body: string
}

export type MailDraftIssue =
  | { kind: 'subjectMissing' | 'markup' }
  | { kind: 'subjectLength' | 'length'; chars: number; limit: number }
  | { kind: 'paragraphs' | 'bulletBlocks' | 'bulletItems'; count: number }
  /** `paragraph` and `item` count from 1. */
  | { kind: 'sentences'; paragraph: number; count: number }
  | { kind: 'bulletItemSentences'; item: number }

/** The writer is told these numbers, and its answer is measured by them. */
const MAIL_LIMITS = {
  paragraphs: 5,
  sentencesPerParagraph: 4,
  chars: 800,
  bulletBlocks: 1,
  bulletItems: 7,
  subjectChars: 40,
}

const SUBJECT = /^\s*(?:subject|件名)\s*[:：](.*)$/is

/** Null without a subject's line or without a body. */
export function readMailDraft(text: string): MailComposeDraft | null {
  const lines = text
    .replaceAll('\r\n', '\n')
    .split('\n')
    // The writer may set the body in a code block.
    .filter(line => !/^\s*```/.test(line))
  const at = lines.findIndex(line => SUBJECT.test(line))
  if (at < 0) return null
  const subject = SUBJECT.exec(lines[at]!)?.[1]?.trim() ?? ''
  const body = lines
    .slice(at + 1)
    .join('\n')
    .trim()
  return body === '' ? null : { subject, body }
}

export function checkMailDraft({ subject, body }: MailComposeDraft): MailDraftIssue[] {
  const limits = MAIL_LIMITS
  const issues: MailDraftIssue[] = []
  const check = (isOver: boolean, issue: MailDraftIssue) => {
    if (isOver) issues.push(issue)
  }
  const subjectChars = countChars(subject)
  if (subject === '') issues.push({ kind: 'subjectMissing' })
  const subjectLimit = limits.subjectChars
  check(subjectChars > subjectLimit, {
    kind: 'subjectLength',
    chars: subjectChars,
    limit: subjectLimit,
  })

  const paragraphs = paragraphsOf(body)
  const lists = paragraphs.filter(isList)
  check(paragraphs.length > limits.paragraphs, { kind: 'paragraphs', count: paragraphs.length })
  for (const [index, paragraph] of paragraphs.entries()) {
    const count = isList(paragraph) ? 0 : countSentences(paragraph.join('\n'))
    check(count > limits.sentencesPerParagraph, { kind: 'sentences', paragraph: index + 1, count })
  }
  const chars = countChars(body)
  check(chars > limits.chars, { kind: 'length', chars, limit: limits.chars })
  check(lists.length > limits.bulletBlocks, { kind: 'bulletBlocks', count: lists.length })
  const items = lists.flat()
  check(items.length > limits.bulletItems, { kind: 'bulletItems', count: items.length })
  for (const [index, item] of items.entries()) {
    const isLong = countSentences(withoutBullet(item)) > 1
    check(isLong, { kind: 'bulletItemSentences', item: index + 1 })
  }
  check(hasMarkup(body), { kind: 'markup' })
  return issues
}

/** The lines between empty ones. */
function paragraphsOf(body: string): string[][] {
  const paragraphs: string[][] = [[]]
  for (const line of body.split('\n')) {
    if (line.trim() === '') paragraphs.push([])
    else paragraphs.at(-1)?.push(line)
  }
  return paragraphs.filter(lines => lines.length > 0)
}

/** A list with a sentence above it, in one paragraph, is read as sentences. */
function isList(paragraph: string[]): boolean {
  return paragraph.every(isBullet)
}

/** Mail programs show the marks themselves. */
function hasMarkup(body: string): boolean {
  return body.split('\n').some(line => /^\s*#{1,6}\s/.test(line) || /\*\*[^*]+\*\*/.test(line))
}

export function mailIssueLines(issues: MailDraftIssue[]): string {
  return issues.map(lineOf).join('\n')
}

function lineOf(issue: MailDraftIssue): string {
  const texts = t.mail.compose.issue
  const limits = MAIL_LIMITS
  switch (issue.kind) {
    case 'subjectMissing':
      return texts.subjectMissing
    case 'markup':
      return texts.markup
    case 'subjectLength':
      return texts.subjectLength(issue.chars, issue.limit)
    case 'length':
      return texts.length(issue.chars, issue.limit)
    case 'paragraphs':
      return texts.paragraphs(issue.count, limits.paragraphs)
    case 'bulletBlocks':
      return texts.bulletBlocks(issue.count, limits.bulletBlocks)
    case 'bulletItems':
      return texts.bulletItems(issue.count, limits.bulletItems)
    case 'sentences':
      return texts.sentences(issue.paragraph, issue.count, limits.sentencesPerParagraph)
    case 'bulletItemSentences':
      return texts.bulletItemSentences(issue.item)
  }
}

export function mailRulesText(): string {
  return t.mail.compose.rules(MAIL_LIMITS)
}

export function mailDraftText({ subject, body }: MailComposeDraft): string {
  const { header, subjectLabel, next } = t.mail.compose
  return [header, '', `${subjectLabel}: ${subject}`, '', fenced(body), '', next].join('\n')
}
