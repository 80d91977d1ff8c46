import type { RunStage } from '../../shared/brief'
import { asName, asRecord, asText, parseJson } from '../../shared/read'
import type { BriefSpawner, StreamedStart } from './brief-spawner'
import type { SideProcess } from './side-process'

const BARE = ['--safe-mode', '--tools', '']
const STREAM = ['--output-format', 'stream-json', '--verbose', '--include-partial-messages']
const STAGES: RunStage[] = ['starting', 'reading', 'thinking', 'writing']

/** For an answer in the form of a JSON schema. */
export function structuredArgs(model: string, system: string, schema: object): string[] {
  const form = ['--system-prompt', system, '--json-schema', JSON.stringify(schema)]
  return ['-p', '--model', model, ...BARE, ...form, ...STREAM]
}

/** For an answer in prose. */
export function textArgs(model: string, system: string): string[] {
  return ['-p', '--model', model, ...BARE, '--system-prompt', system, ...STREAM]
}

/** Goes on in the conversation of an earlier run, which doesn't keep that run's system prompt. */
export function resumeArgs(model: string, conversationId: string, system: string): string[] {
  const rest = ['--resume', conversationId, '--system-prompt', system]
  return ['-p', '--model', model, ...BARE, ...rest, ...STREAM]
}

type StreamedRun = Pick<StreamedStart, 'args' | 'stdin' | 'env'>

interface RunHandlers<Result> {
  /** The conversation that the run is held in. */
  onSession?(id: string): void
  /** Only forward, and each at most once. */
  onStage?(stage: RunStage): void
  /** At most once: the answer, or null and why there is none. */
  onResult(result: Result | null, error: string | null): void
  /** Always, and last. */
  onExit(code: number | null, stderr: string): void
}

interface StructuredHandlers extends RunHandlers<object> {
  /** The JSON text so far. */
  onPartial(json: string): void
}

interface TextHandlers extends RunHandlers<string> {
  /** The whole text so far. */
  onText(text: string): void
}

/** Runs `claude` for an answer of a given form. */
export function runStructured(
  spawn: BriefSpawner,
  run: StreamedRun,
  { onPartial, ...handlers }: StructuredHandlers,
): SideProcess {
  let json = ''
  return follow(spawn, run, {
    ...handlers,
    // An answer that didn't have the form is written anew.
    onBlock() {
      json = ''
    },
    pieceOf: delta => asText(delta.partial_json),
    onPiece(piece) {
      json += piece
      onPartial(json)
    },
    answerOf({ structured_output: answer }) {
      return typeof answer === 'object' ? answer : null
    },
  })
}

/** Runs `claude` for an answer in prose. */
export function runText(
  spawn: BriefSpawner,
  run: StreamedRun,
  { onText, ...handlers }: TextHandlers,
): SideProcess {
  let text = ''
  return follow(spawn, run, {
    ...handlers,
    onBlock(type) {
      if (type === 'text' && text !== '') text += '\n\n'
    },
    pieceOf: delta => asText(delta.text),
    onPiece(piece) {
      text += piece
      onText(text)
    },
    answerOf: ({ result }) => asText(result),
  })
}

interface Reading<Result> extends RunHandlers<Result> {
  onBlock(type: string): void
  /** What of the answer a streamed piece holds; empty when it is something else. */
  pieceOf(delta: Record<string, unknown>): string
  onPiece(piece: string): void
  answerOf(result: Record<string, unknown>): Result | null
}

function follow<Result>(spawn: BriefSpawner, run: StreamedRun, on: Reading<Result>): SideProcess {
  let stage = 0
  let answered = false
  const reach = (name: RunStage) => {
    const reached = STAGES.indexOf(name)
    if (reached <= stage) return
    stage = reached
    on.onStage?.(name)
  }

  const readEvent = ({ type, content_block, delta }: Record<string, unknown>) => {
    if (type === 'content_block_start') {
      const block = asText(asRecord(content_block).type)
      if (block === 'thinking') reach('thinking')
      on.onBlock(block)
    }
    const piece = type === 'content_block_delta' ? on.pieceOf(asRecord(delta)) : ''
    if (piece === '') return
    reach('writing')
    on.onPiece(piece)
  }

  const readResult = (line: Record<string, unknown>) => {
    if (answered) return
    answered = true
    const answer = line.is_error === true ? null : on.answerOf(line)
    on.onResult(answer, answer === null ? asText(line.result) : null)
  }

  return spawn({
    ...run,
    onLine(text) {
      const line = asRecord(parseJson(text))
      if (line.type === 'stream_event') readEvent(asRecord(line.event))
      const isInit = line.type === 'system' && line.subtype === 'init'
      const id = asName(line.session_id)
      if (id && (isInit || line.type === 'result')) on.onSession?.(id)
      if (isInit) reach('reading')
      if (line.type === 'result') readResult(line)
    },
    onClose: (code, stderr) => on.onExit(code, stderr),
  })
}
