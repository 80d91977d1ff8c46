import type { PrMaterial } from '../../../shared/github/github-view'
import { t } from '../../../shared/i18n'
import { shorten } from '../../../shared/long-text'
import { onOneLine, quoted, saying } from '../../../shared/outside-text'
import { asRecord, asText } from '../../../shared/read'
import { type LetterRole, type SessionEvent, takeEach } from '../../../shared/session/events'
import { parseQuestions } from '../../../shared/session/questions'

const MATERIALS_MAX = 12_000
const BODY_MAX = 4000
const REPORT_MAX = 2000
const SPEC_MAX = 3000
const DIALOG_MAX = 600
const COMMENT_MAX = 400
const SAY_MAX = 600
const FILES_KEPT = 60
const COMMENTS_KEPT = 10

/** The letters in which somebody decides or asks; the others are notices of the application. */
const MANAGER_ROLES = new Set<LetterRole>([
  'assignment',
  'answer',
  'human',
  'question',
  'policy',
  'approval',
])

/** By this a member asks its manager. Without the question, an answer like "Q1=(B)" says nothing. */
const REPORT_CALL = /\bvantrel\s+report\b/

interface PrSources {
  pr: PrMaterial
  /** The record of the session that made it; null when nobody knows one. */
  session: { events: SessionEvent[]; spec: string | null } | null
}

/**
 * All that a reader without the conversation is told of a pull request. Tool calls stay out: they
 * would teach it names that only the code knows. What is too long loses what says the least first.
 * Whatever somebody wrote is quoted: people merge by who decided, so no comment may add a section.
 */
export function prBriefMaterials({ pr, session }: PrSources): string {
  const heads = t.prompt.prBrief.materials
  const said = textsOf(session?.events ?? [])
  const report = said.pop()
  const spec = session?.spec?.trim()
  const says = under(
    heads.says,
    said.map(text => quoted(shorten(text, SAY_MAX))),
    '\n\n',
  )
  const comments = under(heads.comments, commentLines(pr))
  const agreed = under(heads.spec, spec ? [quoted(shorten(spec, SPEC_MAX))] : [])
  const final = under(heads.report, report ? [quoted(shorten(report, REPORT_MAX))] : [])
  const dialog = under(heads.dialog, dialogOf(session?.events ?? []))
  const sections = [
    under(heads.pr, [quoted(`${onOneLine(pr.title)}\n\n${shorten(pr.body.trim(), BODY_MAX)}`)]),
    under(heads.stats, statLines(pr)),
    new Section('', session ? [] : [`## ${heads.noSession}`]),
    ...[dialog, agreed, final, says, comments],
  ]
  let length = sections.reduce((sum, section) => sum + section.length, 0) - Section.GAP.length
  for (const section of [says, comments, agreed, final, dialog]) {
    while (length > MATERIALS_MAX && !section.isEmpty) length -= section.dropOldest()
  }
  const texts = sections.filter(({ isEmpty }) => !isEmpty).map(section => section.toString())
  return texts.join(Section.GAP).slice(0, MATERIALS_MAX)
}

function under(heading: string, parts: string[], joint?: string): Section {
  return new Section(`## ${heading}\n`, parts, joint)
}

/** Knows its length without being written: the record of a long session has thousands of texts. */
class Section {
  static readonly GAP = '\n\n'
  private from = 0
  /** With the gap behind it. */
  length = 0

  constructor(
    private readonly head: string,
    private readonly parts: string[],
    private readonly joint = '\n',
  ) {
    if (parts.length > 0) this.length = this.toString().length + Section.GAP.length
  }

  get isEmpty(): boolean {
    return this.from === this.parts.length
  }

  /** Answers how much shorter everything is now. */
  dropOldest(): number {
    const before = this.length
    this.length -= this.parts[this.from]!.length + this.joint.length
    this.from += 1
    if (this.isEmpty) this.length = 0
    return before - this.length
  }

  toString(): string {
    return this.head + this.parts.slice(this.from).join(this.joint)
  }
}

function statLines({ changedFiles, additions, deletions, files }: PrMaterial): string[] {
  const rows = (files ?? []).slice(0, FILES_KEPT)
  return [
    `${changedFiles} files, +${additions} -${deletions}`,
    ...rows.map(file => `- ${onOneLine(file.path)} +${file.additions} -${file.deletions}`),
  ]
}

function commentLines({ comments }: PrMaterial): string[] {
  const { bot } = t.prompt.prBrief.materials
  return comments
    .filter(({ body }) => body.trim() !== '')
    .slice(-COMMENTS_KEPT)
    .map(comment => {
      const who = comment.bot ? `${comment.author} (${bot})` : comment.author
      return saying(`- ${who}`, shorten(comment.body.trim(), COMMENT_MAX))
    })
}

function textsOf(events: SessionEvent[]): string[] {
  const texts: string[] = []
  takeEach(events, event => {
    if (event.kind === 'assistant_text' && event.text.trim() !== '') texts.push(event.text.trim())
  })
  return texts
}

/** Who asked, answered and decided, a line each. */
export function dialogOf(events: SessionEvent[]): string[] {
  const lines: string[] = []
  const add = (label: string, body: string) => {
    lines.push(saying(`- ${label}`, shorten(body.trim(), DIALOG_MAX)))
  }
  takeEach(events, event => addDialog(event, add))
  return lines
}

function addDialog(event: SessionEvent, add: (label: string, body: string) => void): void {
  const labels = t.prompt.prBrief.materials
  switch (event.kind) {
    case 'user_echo':
      add(event.via === 'host' ? labels.host : labels.human, event.text)
      break
    case 'team_message':
      for (const { role, text } of event.letters) {
        if (MANAGER_ROLES.has(role)) add(labels.manager(role), text)
      }
      break
    case 'tool_use': {
      const command = asText(asRecord(event.input).command)
      if (event.name === 'Bash' && REPORT_CALL.test(command)) add(labels.toManager, command)
      break
    }
    case 'permission_request': {
      if (event.toolName !== 'AskUserQuestion') break
      const questions = parseQuestions(event.input).map(
        ({ question, options }) => `${question} [${options.map(({ label }) => label).join(' / ')}]`,
      )
      if (questions.length > 0) add(labels.askedHuman, questions.join(' '))
      break
    }
    case 'permission_response': {
      const answers = Object.entries(event.answers ?? {})
      if (event.answers) add(labels.answered, answers.map(pair => pair.join(' → ')).join(' '))
      break
    }
  }
}
