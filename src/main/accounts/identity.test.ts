import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { program, withStandIns } from '../driver/test-kit'
import { createIdentityReader, parseIdentity } from './identity-reader'
import { IdentityWatcher } from './identity-watcher'

const answer = (fields: object) => JSON.stringify({ loggedIn: true, orgId: 'a', ...fields })

test.each([
  ['nothing', ''],
  ['no JSON', 'Logged in'],
  ['a list', '[]'],
  ['a text for yes', answer({ loggedIn: 'true' })],
  // What a Bedrock login answers.
  ['no organisation', JSON.stringify({ loggedIn: true, authMethod: 'third_party' })],
])('%s is nobody', (_, text) => expect(parseIdentity(text)).toBe(null))

describe('reading', () => {
  test('asks claude under the variables of the account', async () => {
    const its = withStandIns()
    const read = createIdentityReader()
    expect(parseIdentity(await read())).toMatchObject({ email: 'sample@example.com' })
    const other = await read({ CLAUDE_CONFIG_DIR: its.cwd })
    expect(JSON.parse(other!)).toEqual({ loggedIn: false })
    const asked = its.recorded('claude').map(({ args, env }) => [args, env.CLAUDE_CONFIG_DIR])
    expect(asked).toEqual([
      [['auth', 'status'], undefined],
      [['auth', 'status'], its.cwd],
    ])
  })

  test('gives up at its limit, however the process clings to life', async () => {
    const its = withStandIns()
    const claudeBin = program(its.cwd, "trap '' TERM\necho '{}'\nsleep 3 &\nwait")
    const began = Date.now()
    expect(await createIdentityReader({ claudeBin, timeoutMs: 300 })()).toBe(null)
    expect(Date.now() - began).toBeLessThan(2000)
    expect(await createIdentityReader({ claudeBin: '/missing/claude' })()).toBe(null)
  })
})

test('an answer counts although the process left another one behind', async () => {
  const its = withStandIns()
  const claudeBin = program(its.cwd, 'sleep 9 &\necho answer')
  expect(await createIdentityReader({ claudeBin, timeoutMs: 5000 })()).toBe('answer\n')
})

describe('watching', () => {
  beforeEach(() => {
    vi.useFakeTimers()
  })
  afterEach(() => {
    vi.useRealTimers()
  })

  function watch(...answers: (string | null)[]) {
    const state = { visible: true, log: [] as string[] }
    const read = vi.fn(async () => {
      const next = answers.length > 1 ? answers.shift() : answers[0]
      return next ?? null
    })
    const watcher = new IdentityWatcher({
      read,
      env: () => undefined,
      visible: () => state.visible,
      onChange: identity => state.log.push(identity ? identity.orgId + identity.email : 'nobody'),
      onUnreadable: () => state.log.push('unreadable'),
    })
    return { watcher, read, state }
  }

  test('tells the first answer and every change of person, and forgets nothing', async () => {
    const { watcher, state } = watch(
      null,
      null,
      answer({ email: 'x' }),
      answer({ email: 'y' }),
      null,
      '{"loggedIn": false}',
      answer({ orgId: 'b' }),
    )
    const seen: unknown[] = []
    for (let i = 0; i < 7; i += 1) {
      await watcher.checkNow()
      seen.push([watcher.status(), watcher.current?.email])
    }
    expect(state.log).toEqual(['unreadable', 'ax', 'ay', 'nobody', 'b'])
    expect(seen.slice(0, 5)).toEqual([
      ['failed', undefined],
      ['failed', undefined],
      ['done', 'x'],
      ['done', 'y'],
      ['done', 'y'],
    ])
  })

  test('reads nothing while the window is hidden, and one answer serves all who ask', async () => {
    const { watcher, read, state } = watch(answer({}))
    state.visible = false
    watcher.start()
    await vi.advanceTimersByTimeAsync(10 * 60_000)
    await watcher.checkNow()
    expect(read).not.toHaveBeenCalled()
    state.visible = true
    watcher.wake()
    await watcher.checkNow()
    expect(state.log).toEqual(['a'])
    expect(read).toHaveBeenCalledTimes(1)
    await vi.advanceTimersByTimeAsync(60 * 60_000)
    expect(read).toHaveBeenCalledTimes(7)
    watcher.stop()
    await vi.advanceTimersByTimeAsync(60 * 60_000)
    expect(read).toHaveBeenCalledTimes(7)
  })

  test('asks again soon until there was an answer', async () => {
    const { watcher, state } = watch(null, null, answer({}))
    watcher.start()
    await vi.advanceTimersByTimeAsync(60_000)
    expect(state.log).toEqual(['unreadable', 'a'])
    watcher.stop()
  })
})
