import type { DiffFile } from '../git/diff'
import { t } from '../i18n'
import { AI_REVIEW_MARK } from './ai-review'
import { type Finding, ruleOfSeat } from './findings'
import { placeOf } from './prompts'

export interface PostedThread {
  path: string
  /** Null for the whole file. */
  line: number | null
  body: string
}

export function reviewBody(count: number): string {
  return marked(t.aiReview.body(count))
}

/**
 * GitHub takes a comment only on what the pull request shows, so a finding elsewhere goes to the
 * nearest place and says where it belongs. Null when there is no file to write on.
 */
export function reviewThreads(findings: Finding[], files: DiffFile[]): PostedThread[] | null {
  const present = files.filter(({ status }) => status !== 'deleted')
  const [first] = present
  if (!first) return null
  return findings.map(finding => {
    const { path, line, body } = finding
    const file = present.find(one => one.path === path)
    const shown =
      line !== null && file?.hunks.some(hunk => hunk.lines.some(({ newLine }) => newLine === line))
    const label = `**${labelOf(finding)}**`
    const head = [
      file ? label : `${t.aiReview.unplaced} ${label}`,
      ...(shown || path === null ? [] : [t.aiReview.at(placeOf(path, line))]),
    ]
    return {
      path: (file ?? first).path,
      line: shown ? line : null,
      body: marked([...head, '', body].join('\n')),
    }
  })
}

function labelOf({ seat, kind }: Finding): string {
  const rule = ruleOfSeat(seat)
  return rule === null ? t.aiReview.kind[kind] : `[${t.aiReview.ruleSeat(rule)}]`
}

function marked(text: string): string {
  return `${text}\n\n${AI_REVIEW_MARK}`
}
