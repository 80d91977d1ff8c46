import { afterEach, beforeEach, expect, test } from 'vitest'
import { setLocale, t } from '../../shared/i18n'
import { answer, call, echo, request, result, said } from '../../shared/session/samples'
import { inFlightOf } from './in-flight'
import { type Engine, engine } from './test-kit'

let its: Engine
beforeEach(() => {
  setLocale('en')
  its = engine()
})
afterEach(() => its.dispose())

test('the turn in progress is written out for a branch, and nothing of earlier ones', async () => {
  const { session } = its.start({ state: 'running' })
  const long = 'x'.repeat(500)
  const earlier = [echo('Before'), said('Done'), result()]
  const turn = [echo(long), call('a', 'make'), answer('a'), said('Look'), call('b', 'test')]
  for (const event of [...earlier, ...turn, request('q')]) session.recordEvent(event)
  const texts = t.prompt.team
  const written = [
    texts.inFlightHead,
    texts.inFlightRequest(`${'x'.repeat(400)}…`),
    texts.inFlightTool('make', true),
    texts.inFlightSaid('Look'),
    texts.inFlightTool('test', false),
  ].join('\n')
  expect(await inFlightOf(session)).toBe(written)
  session.record.state = 'waiting_permission'
  expect(await inFlightOf(session)).toBe(written)
  for (const state of ['waiting_input', 'background', 'dormant'] as const) {
    session.record.state = state
    expect(await inFlightOf(session)).toBeNull()
  }
})
