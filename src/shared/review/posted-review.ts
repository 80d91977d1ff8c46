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
  /** The body on the whole file, for a line that GitHub doesn't take. */
  onFile: string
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
    const head = file ? label : `${t.aiReview.unplaced} ${label}`
    const place = path === null ? [] : [t.aiReview.at(placeOf(path, line))]
    const onFile = marked([head, ...place, '', body].join('\n'))
    return {
      path: (file ?? first).path,
      line: shown ? line : null,
      body: shown ? marked([head, '', body].join('\n')) : onFile,
      onFile,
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
