import type { BriefThread, BriefView } from '../../shared/brief'
import { t } from '../../shared/i18n'
import { parsePartialJson } from '../../shared/partial-json'
import { readBrief } from '../../shared/read-brief'
import type { Question } from '../../shared/session/questions'
import type { Variables } from '../driver/types'
import type { BriefSpawner } from '../side-runs/brief-spawner'
import { sideAiModel } from '../side-runs/side-ai'
import type { SideProcess } from '../side-runs/side-process'
import { resumeArgs, runStructured, runText, structuredArgs } from '../side-runs/streamed-run'
import { BRIEF_SCHEMA } from './brief-prompt'

const MODEL = sideAiModel('questionBrief')
const MAX_STDERR = 200
const AT_REST = { answering: false, askedAt: null, stage: null }

interface ExplainerDeps {
  spawn: BriefSpawner
  /** Follow-ups keep it: another account doesn't know the conversation. */
  env: Variables | undefined
  onChange(view: BriefView): void
}

/** The explainer of one question card, and what the user asks back about each of its questions. */
export class Explainer {
  view: BriefView
  private readonly runs = new Set<SideProcess>()
  private stopped = false
  private conversation = ''
  /** Each question's branch of the conversation, once something was answered there. */
  private readonly branches: string[] = []

  constructor(
    requestId: string,
    private readonly questions: Question[],
    private readonly deps: ExplainerDeps,
  ) {
    this.view = {
      requestId,
      title: questions[0]?.question ?? '',
      tabs: questions.map(({ header, question, options }) => {
        return { header, question, options: options.map(({ label }) => label) }
      }),
      state: 'making',
      stage: 'starting',
      startedAt: Date.now(),
      brief: {},
      threads: questions.map(() => ({ turns: [], ...AT_REST })),
      error: null,
    }
  }

  write(materials: string): void {
    const { system, write } = t.prompt.brief
    const args = structuredArgs(MODEL, system, BRIEF_SCHEMA)
    const run = { args, stdin: `${materials}\n\n${write}`, env: this.deps.env }
    const fail = (error: string) => this.change({ state: 'failed', error })
    runStructured(this.spawn, run, {
      onSession: id => {
        this.conversation = id
      },
      onStage: stage => this.change({ stage }),
      onPartial: json => this.change({ brief: readBrief(parsePartialJson(json)) }),
      onResult: (brief, error) => {
        if (brief) this.change({ state: 'ready', brief: readBrief(brief) })
        else fail(t.chat.brief.failed(error ?? ''))
      },
      onExit: (code, stderr) => {
        if (this.view.state === 'making') fail(exited(code, stderr))
      },
    })
  }

  /** One at a time about each question; about several questions at once. */
  ask(index: number, text: string): void {
    const { state, threads } = this.view
    const question = this.questions[index]
    const before = threads[index]
    const asked = text.trim()
    if (state !== 'ready' || !question || !before || before.answering || asked === '') return

    const turns: BriefThread['turns'] = [...before.turns, { role: 'user', text: asked }]
    let thread: BriefThread = { turns, answering: true, askedAt: Date.now(), stage: 'starting' }
    const change = (fields: Partial<BriefThread>) => {
      thread = { ...thread, ...fields }
      this.change({ threads: this.view.threads.with(index, thread) })
    }
    const answer = (text: string) => change({ turns: [...turns, { role: 'assistant', text }] })
    change({})

    const branch = this.branches[index]
    const { about, system } = t.prompt.brief
    const args = resumeArgs(MODEL, branch ?? this.conversation, system)
    // Otherwise the questions of a card would all write into one conversation.
    if (branch === undefined) args.push('--fork-session')
    const stdin = branch === undefined ? about(question.header, question.question, asked) : asked
    let conversation = ''
    let said = ''
    let whole = false
    let reason = ''
    runText(
      this.spawn,
      { args, stdin, env: this.deps.env },
      {
        onSession(id) {
          conversation = id
        },
        onStage: stage => change({ stage }),
        onText(text) {
          said = text
          answer(said)
        },
        onResult(text, error) {
          whole = !!text
          said = text || said
          reason = error ?? ''
        },
        // Not before: the next question goes on in what this process still writes down.
        onExit: (code, stderr) => {
          if (whole) this.branches[index] = conversation
          else said = [said, exited(code, reason || stderr)].filter(Boolean).join('\n\n')
          answer(said)
          change(AT_REST)
        },
      },
    )
  }

  /** Nothing is told of it any more. */
  stop(): void {
    this.stopped = true
    for (const run of this.runs) run.kill()
  }

  private readonly spawn: BriefSpawner = start => {
    const run = this.deps.spawn({
      ...start,
      onClose: (code, stderr) => {
        this.runs.delete(run)
        start.onClose(code, stderr)
      },
    })
    this.runs.add(run)
    return run
  }

  private change(fields: Partial<BriefView>): void {
    if (this.stopped) return
    this.view = { ...this.view, ...fields }
    this.deps.onChange(this.view)
  }
}

function exited(code: number | null, stderr: string): string {
  return t.chat.brief.exited(code, stderr.trim().slice(0, MAX_STDERR))
}
