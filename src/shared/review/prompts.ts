import { inEveryLocale, t } from '../i18n'
import type { RepoRule } from '../instructions/repo-instructions'
import { onOneLine, quoted, seenText } from '../outside-text'
import { stripAiReviewMark } from './ai-review'
import { namesOf, type WrittenFile } from './diff-files'
import { type Finding, MAX_FINDINGS, ruleOfSeat } from './findings'

/** A longer diff doesn't fit beside the rest: the seats read the files themselves. */
const MAX_DIFF = 200_000
const MAX_BODY = 400

export const LENSES = ['correctness', 'request', 'design'] as const
type Lens = (typeof LENSES)[number]

/** A finding of the review before, and what became of it. */
export interface PriorThread {
  path: string
  line: number | null
  body: string
  resolved: boolean
  replies: string[]
}

export interface Materials {
  premise: string
  claudeMd: string
  assignment: string
  spec: string | null
  /** Null when no rule is checked. */
  pr: { title: string; body: string } | null
  shots: { pairs: string[]; reason: string } | null
  previous: PriorThread[]
  /** Since the commit that was reviewed before; empty in a first review. */
  delta: WrittenFile[]
  diff: WrittenFile[]
}

// What all readers get comes first, word for word: only the same beginning can come from a cache.

export function aiLensPrompt(lens: Lens, materials: Materials): string {
  const { head, kinds, lens: focus } = t.aiReview.prompt
  const premise = materials.premise.trim() !== ''
  const design = lens === 'design'
  const ruleLabels = inEveryLocale(d => `[${d.aiReview.ruleSeat('')}`)
  return sections([
    change(materials.diff),
    ...task(materials),
    ...earlier(materials, body => !ruleLabels.some(label => body.includes(label))),
    ...(design ? principles(materials) : []),
    head(MAX_FINDINGS, design && premise ? kinds.designOrPremise : kinds[lens]),
    design ? focus.design(premise) : focus[lens],
  ])
}

/** `materials` hold the part of the diffs that the rules are about; `touched` is every file. */
export function aiRulePrompt(rules: RepoRule[], materials: Materials, touched: string[]): string {
  const { prompt } = t.aiReview
  const texts = rules.map(({ name, body }) => ({ name, body: body.trim() }))
  const [only] = texts
  const labels = rules.flatMap(({ name }) => inEveryLocale(d => `[${d.aiReview.ruleSeat(name)}]`))
  return sections([
    change(materials.diff),
    ...task(materials),
    ...aboutPr(materials),
    ...earlier(materials, body => labels.some(label => body.includes(label))),
    prompt.touched(listed(touched)),
    prompt.head(MAX_FINDINGS * rules.length, prompt.kinds.rule),
    only && texts.length === 1
      ? prompt.rule(only.name, only.body)
      : prompt.ruleBundle(texts, MAX_FINDINGS),
    prompt.ruleJudge,
  ])
}

export function aiVerifyPrompt(
  candidates: Finding[],
  rules: RepoRule[],
  materials: Materials,
): string {
  const { prompt } = t.aiReview
  const withRules = rules.length > 0
  const lines = candidates.map(({ seat, kind, severity, path, line, body }, i) => {
    const where = path === null ? prompt.nowhere : placeOf(path, line)
    return prompt.candidate(i + 1, ruleOfSeat(seat) ? seat : kind, severity, where, short(body))
  })
  const items = rules.map(({ name, body }) => prompt.ruleItem(name, body.trim()))
  return sections([
    change(materials.diff),
    ...task(materials),
    ...earlier(materials, () => true),
    ...principles(materials),
    ...(withRules ? aboutPr(materials) : []),
    [prompt.verify(MAX_FINDINGS), ...(withRules ? [prompt.verifyRule] : [])].join('\n'),
    prompt.candidates(lines.join('\n')),
    withRules && prompt.rules(items.join('\n\n')),
  ])
}

export function placeOf(path: string, line: number | null): string {
  return line === null ? path : `${path}:${line}`
}

type Section = string | false | null

function sections(list: Section[]): string {
  return list.filter(Boolean).join('\n\n')
}

function principles({ premise, claudeMd }: Materials): Section[] {
  const { prompt } = t.aiReview
  return [
    premise.trim() !== '' && prompt.premise(premise.trim()),
    claudeMd.trim() !== '' && prompt.claudeMd(claudeMd.trim()),
  ]
}

function task({ assignment, spec }: Materials): Section[] {
  const { prompt } = t.aiReview
  return [prompt.assignment(assignment.trim()), !!spec?.trim() && prompt.spec(spec.trim())]
}

function aboutPr({ pr, shots }: Materials): Section[] {
  const { prompt } = t.aiReview
  const body = pr?.body.trim()
  return [
    // Others can write there, too: none of it may pass for what was asked.
    pr && prompt.pr(onOneLine(pr.title).trim(), body ? quoted(body) : ''),
    !!shots &&
      (shots.pairs.length > 0 || shots.reason !== '') &&
      prompt.shots(shots.pairs.map(onOneLine), onOneLine(shots.reason)),
  ]
}

function earlier({ previous, delta }: Materials, isOurs: (body: string) => boolean): Section[] {
  const { prompt } = t.aiReview
  const lines = previous
    .filter(({ body }) => isOurs(body))
    .map(({ path, line, resolved, body, replies }) =>
      prompt.priorThread(placeOf(path, line), resolved, short(body), replies.map(short)),
    )
  const since = textOf(delta)
  return [lines.length > 0 && prompt.previous(lines.join('\n')), !!since && prompt.delta(since)]
}

function change(diff: WrittenFile[]): string {
  const { prompt } = t.aiReview
  const text = textOf(diff)
  return text === null ? prompt.files(listed(namesOf(diff))) : prompt.diff(text)
}

/** Null when it is too long. */
function textOf(files: WrittenFile[]): string | null {
  const text = files.map(file => file.text).join('')
  return text.length > MAX_DIFF ? null : text
}

function listed(paths: string[]): string {
  return paths.map(path => `- ${onOneLine(path)}`).join('\n')
}

function short(body: string): string {
  const line = seenText(stripAiReviewMark(body)).replace(/\s+/g, ' ').trim()
  return line.length > MAX_BODY ? `${line.slice(0, MAX_BODY)}…` : line
}
