import { t } from '../../../shared/i18n'
import type { Variables } from '../../driver/types'
import type { BriefSpawner } from '../../side-runs/brief-spawner'
import { sideAiModel } from '../../side-runs/side-ai'
import type { SideProcess } from '../../side-runs/side-process'
import { resumeArgs, runText, textArgs } from '../../side-runs/streamed-run'
import type { AnswerEvents, Answerer } from './answerer'

const MODEL = sideAiModel('prAsk')
const MAX_STDERR = 200

interface FreshAnswererDeps {
  spawn: BriefSpawner
  env: Variables | undefined
  materials: string
}

/** Knows a pull request from its materials only: nobody found the conversation that made it. */
export class FreshAnswerer implements Answerer {
  readonly source = 'pr'
  readonly inFlight = null
  readonly lost = false
  private conversation: string | null = null

  constructor(private readonly deps: FreshAnswererDeps) {}

  get begun(): boolean {
    return this.conversation !== null
  }

  ask(prompt: string, on: AnswerEvents): SideProcess {
    const { spawn, env, materials } = this.deps
    const { system, materialsHead } = t.prompt.prAsk
    const { failed, exited } = t.github.understand.ask
    const { conversation } = this
    const run = conversation
      ? { args: resumeArgs(MODEL, conversation, system), stdin: prompt, env }
      : {
          args: textArgs(MODEL, system),
          env,
          stdin: `${materialsHead}\n${materials}\n\n${prompt}`,
        }
    let held: string | null = null
    let ended = false
    const end = (error: string | null) => {
      if (ended) return
      ended = true
      on.onEnd(error)
    }
    const process = runText(spawn, run, {
      onSession(id) {
        held = id
      },
      onStage(stage) {
        if (!ended) on.onPhase(stage)
      },
      onText(text) {
        if (!ended) on.onText(text)
      },
      onResult: (text, error) => {
        if (ended) return
        if (text) on.onText(text)
        // One in which nothing was answered needn't know the materials.
        if (error === null) this.conversation = held
        end(error === null ? null : failed(error))
      },
      onExit: (code, stderr) => end(exited(code, stderr.trim().slice(0, MAX_STDERR))),
    })
    return {
      kill() {
        ended = true
        process.kill()
      },
    }
  }

  async end(): Promise<void> {}
}
