import { isFence } from '../fenced-text'
import { t } from '../i18n'
import { shorten } from '../long-text'
import { onOneLine, quoted } from '../outside-text'
import { LINE_MARK } from './criteria'
import type { LinkedIssue, PrView, TodoItem, ViewerComment } from './github-view'

interface Left {
  failedChecks: string[]
  comments: ViewerComment[]
  issues: LinkedIssue[]
  conflicting: boolean
}

/** What is left before an open pull request can be merged. */
export function todoOf({ failedChecks, comments, issues, conflicting }: Left): TodoItem[] {
  return [
    ...failedChecks.map((name): TodoItem => ({ kind: 'ci', name })),
    ...comments
      .filter(comment => comment.thread && !comment.resolved)
      .map((comment): TodoItem => ({ kind: 'thread', comment })),
    ...issues.flatMap(({ number, criteria }) =>
      criteria
        // What a person has ticked is done, whatever the description says.
        .filter(({ checked, proof }) => !checked && proof === null)
        .map(({ text }): TodoItem => ({ kind: 'criterion', issue: number, text })),
    ),
    ...(conflicting ? [{ kind: 'conflict' } as const] : []),
  ]
}

/** One of them in a line. */
export function todoWhat(item: TodoItem, baseRef: string): string {
  switch (item.kind) {
    case 'ci':
      return item.name ? t.github.todo.ci(onOneLine(item.name)) : t.github.bar.ci_failed
    case 'conflict':
      return t.github.bar.conflict(baseRef)
    case 'criterion':
      return item.text
    case 'thread':
      return gistOf(item.comment.body)
  }
}

/** All of them, for the session that is to do them. */
export function todoHandOverText({ number, baseRef, todo }: PrView): string {
  const { handAllText, handCriterion } = t.github.todo
  const items = todo.map(item => {
    if (item.kind === 'criterion') return `- ${handCriterion(item.issue, item.text)}`
    if (item.kind !== 'thread') return `- ${todoWhat(item, baseRef)}`
    const { author, body } = item.comment
    const place = placeOf(item.comment)
    const words = `\n${quoted(body)}`.replaceAll('\n', '\n  ')
    return `- ${place === null ? author : `\`${place}\`（${author}）`}${words}`
  })
  return handAllText(`#${number}`, items)
}

/** Where in the changes a comment stands. */
export function placeOf({ path, line }: Pick<ViewerComment, 'path' | 'line'>): string | null {
  return path === null ? null : `${onOneLine(path)}:${line ?? ''}`
}

/** More of one line tells nobody its gist, and a hundred of them would hold the window up. */
const LONGEST_LINE = 2000

/** The first line of a comment that says something. */
export function gistOf(markdown: string): string {
  for (const line of markdown.split('\n')) {
    if (isFence(line)) continue
    const text = withoutLinks(
      shorten(line, LONGEST_LINE)
        .replace(/<\/?(?:details|summary)(?:\s[^<>]*)?>/g, '')
        .replace(LINE_MARK, '')
        .replace(/\*\*|__/g, ''),
    )
      .replace(/\s+/g, ' ')
      .trim()
    if (text !== '') return text
  }
  return ''
}

/** Leaves the labels. A label with a bracket of its own is none, unless that was a link too. */
function withoutLinks(line: string): string {
  const kept: string[] = []
  let openings: number[] = []
  let at = 0
  const lastEnd = line.lastIndexOf(')')
  for (const { 0: sign, index } of line.matchAll(/[[\]]/g)) {
    if (index < at) continue
    kept.push(line.slice(at, index))
    at = index + 1
    if (sign === '[') {
      openings.push(kept.push(sign) - 1)
      continue
    }
    const opening = openings.pop()
    if (opening !== undefined && line[at] === '(' && at < lastEnd) {
      kept[opening] = ''
      at = line.indexOf(')', at) + 1
    } else {
      kept.push(sign)
      openings = []
    }
  }
  return kept.join('') + line.slice(at)
}
