import { pace } from '../lib/pace.mjs'
import { pickRule } from '../lib/rules.mjs'
import { Conversation } from './conversation.mjs'
import { knownAnswer } from './prompts.mjs'
import { runSteps } from './steps.mjs'

/**
 * One prompt, one answer, then the end: as plain text, as one JSON object, or streamed. A scenario's
 * `sideRuns` decides by the prompt's words: { if, text | structured | error, steps }.
 * @param {Record<string, string | true>} flags
 * @param {import('./transcript.mjs').Transcript} transcript
 * @param {string} prompt
 * @param {Record<string, any>} scenario
 * @returns {import('../lib/play.mjs').Run}
 */
export function* sideRun(flags, transcript, prompt, scenario) {
  const started = Date.now()
  const asked = `${typeof flags['system-prompt'] === 'string' ? flags['system-prompt'] : ''}\n${prompt}`
  const facts = { mode: 'print', text: asked }
  const rule = pickRule('STANDIN_CLAUDE', 'sideRuns', scenario.sideRuns, facts) ?? {}
  if (rule.steps) yield runSteps(null, rule.steps)

  const schema = flags['json-schema'] ? JSON.parse(String(flags['json-schema'])) : null
  const { text, structured } = answerTo(asked, rule, schema)
  const failed = rule.error !== undefined
  const format = flags['output-format'] ?? 'text'
  const conversation = new Conversation(flags, transcript)
  transcript.add('user', { role: 'user', content: prompt })
  transcript.add('assistant', { role: 'assistant', content: [{ type: 'text', text }] })
  const result = {
    type: 'result',
    subtype: 'success',
    is_error: failed,
    result: text,
    ...(structured === undefined ? {} : { structured_output: structured }),
    num_turns: 1,
    total_cost_usd: 0.01,
    usage: { input_tokens: prompt.length >> 2, output_tokens: text.length >> 2 },
  }

  if (format === 'stream-json') {
    conversation.write({
      type: 'system',
      subtype: 'init',
      cwd: process.cwd(),
      model: conversation.model,
      tools: conversation.tools,
      slash_commands: [],
    })
    if (!failed) yield* stream(conversation, text, structured !== undefined)
    conversation.write({ ...result, duration_ms: Date.now() - started })
  } else {
    yield 1500 * pace
    const fields = { ...result, session_id: transcript.id, duration_ms: Date.now() - started }
    process.stdout.write(`${format === 'json' ? JSON.stringify(fields) : text}\n`)
  }
  process.exitCode = failed ? 1 : 0
}

/** A structured answer is written as the input of a tool, piece by piece; prose as text. */
function* stream(conversation, text, structured) {
  yield 400 * pace
  conversation.piece({ type: 'content_block_start', index: 0, content_block: { type: 'thinking' } })
  yield 800 * pace
  const name = 'StructuredOutput'
  const block = structured ? { type: 'tool_use', name, input: {} } : { type: 'text', text: '' }
  conversation.piece({ type: 'content_block_start', index: 1, content_block: block })
  for (const piece of text.match(/[\s\S]{1,40}/g) ?? []) {
    const delta = structured
      ? { type: 'input_json_delta', partial_json: piece }
      : { type: 'text_delta', text: piece }
    conversation.piece({ type: 'content_block_delta', index: 1, delta })
    yield 60 * pace
  }
  conversation.piece({ type: 'content_block_stop', index: 1 })
  const content = structured
    ? { ...block, id: 'answer', input: JSON.parse(text) }
    : { ...block, text }
  const usage = { input_tokens: 900, cache_creation_input_tokens: 0, cache_read_input_tokens: 0 }
  const message = { role: 'assistant', model: conversation.model, content: [content], usage }
  conversation.write({ type: 'assistant', message, parent_tool_use_id: null })
}

/** The scenario's answer, else the one that was taught it, else anything of the right shape. */
function answerTo(prompt, rule, schema) {
  if (rule.error !== undefined) return { text: rule.error }
  const answer =
    rule.structured ??
    rule.text ??
    knownAnswer(prompt) ??
    (schema ? fromSchema(schema, 'answer') : plainAnswer(prompt))
  if (typeof answer !== 'object') return { text: answer }
  const structured = schema || rule.structured ? answer : undefined
  return { text: JSON.stringify(answer), structured }
}

const plainAnswer = prompt =>
  /[ぁ-んァ-ヶ]/.test(prompt) ? 'これは見本の答えです。' : 'This is a sample answer.'

/** The smallest value that a JSON schema accepts, with the property's name as its text. */
function fromSchema(schema, name) {
  if (schema.const !== undefined) return schema.const
  if (schema.enum) return schema.enum[0]
  const either = schema.anyOf ?? schema.oneOf
  if (either) return fromSchema(either[0], name)
  switch (Array.isArray(schema.type) ? schema.type[0] : schema.type) {
    case 'object':
      return Object.fromEntries(
        Object.entries(schema.properties ?? {}).map(([key, value]) => [
          key,
          fromSchema(value, key),
        ]),
      )
    case 'array':
      return Array.from({ length: Math.max(1, schema.minItems ?? 1) }, () =>
        fromSchema(schema.items ?? { type: 'string' }, name),
      )
    case 'number':
    case 'integer':
      return schema.minimum ?? 1
    case 'boolean':
      return true
    case 'null':
      return null
    default:
      return `Sample ${name}`
  }
}
