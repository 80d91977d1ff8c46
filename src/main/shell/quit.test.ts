import { beforeEach, describe, expect, test, vi } from 'vitest'
import { setLocale, t } from '../../shared/i18n'
import type { Frame, FrameWindow, Question, UpdateClient } from '../frame/port'
import { collectToasts } from '../session/test-kit'
import { confirmQuit, createQuitGate } from './quit-gate'
import { UpdateRunner } from './update-runner'

beforeEach(() => setLocale('en'))
vi.spyOn(console, 'error').mockImplementation(() => {})
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})

const settled = () => new Promise(setImmediate)

/** A gate whose question is answered one after another as told. */
function asked(...answers: (boolean | Error)[]) {
  const confirm = vi.fn(async () => {
    const answer = answers.shift()
    if (answer instanceof Error) throw answer
    return answer === true
  })
  return { confirm, gate: createQuitGate(confirm), retry: vi.fn() }
}

describe('quitting', () => {
  test('asks once at a time, again after a no, and never after a yes', async () => {
    const { confirm, gate, retry } = asked(false, true)
    expect([gate.ask(retry), gate.ask(retry)]).toEqual([false, false])
    await settled()
    expect([confirm.mock.calls.length, retry.mock.calls.length]).toEqual([1, 0])
    expect(gate.ask(retry)).toBe(false)
    await settled()
    expect([confirm.mock.calls.length, retry.mock.calls.length]).toEqual([2, 1])
    expect(gate.ask(retry)).toBe(true)
  })

  test('stays possible when the question can’t be asked, and needs none when it is off', async () => {
    const { gate, retry } = asked(new Error('no window'))
    gate.ask(retry)
    await settled()
    expect(retry).toHaveBeenCalledOnce()
    expect(createQuitGate(null).ask(retry)).toBe(true)
  })
})

test('the question names the programs of sessions that end too', async () => {
  const ask = vi.fn(async (_: Question) => 0)
  const window = { ask } as Partial<FrameWindow> as FrameWindow
  const frame = { window: () => null } as Partial<Frame> as Frame
  const asked = async (programs: () => Promise<string[]>) => {
    expect(await confirmQuit(frame, window, programs)).toBe(true)
    return ask.mock.lastCall![0].detail.replace(t.notify.quit.detail, '')
  }
  expect(await asked(async () => [])).toBe('')
  expect(await asked(() => Promise.reject(new Error('no ps')))).toBe('')
  // On a Mac, a server that doesn't answer can hold the list up.
  expect(await asked(() => new Promise(() => {}))).toBe('')
  const commands = Array.from({ length: 7 }, (_, at) => `import ${at} ${'x'.repeat(200)}`)
  const lines = (await asked(async () => commands)).trim().split('\n')
  expect(lines).toHaveLength(7)
  expect(lines[1]).toMatch(/^• import 0 x{71}…$/)
  expect(lines.at(-1)).toBe('and 2 more')
})

/** A client whose signals the test gives. */
function updates({ packaged = true, check = async () => ({ download: null }) } = {}) {
  const { gate, retry } = asked()
  const heard = { error: (_: Error) => {}, downloaded: (_: string) => {}, staged: () => {} }
  const client = {
    check: vi.fn<UpdateClient['check']>(check),
    onError: run => Object.assign(heard, { error: run }),
    onDownloaded: run => Object.assign(heard, { downloaded: run }),
    onStaged: run => Object.assign(heard, { staged: run }),
    quitAndInstall: vi.fn(),
  } satisfies UpdateClient
  const pushed: unknown[] = []
  const runner = new UpdateRunner({
    packaged,
    createClient: () => client,
    push: (_channel, ...args) => void pushed.push(...args),
    skipQuitGate: () => gate.skip(),
  })
  const stage = () => {
    heard.downloaded('2.0.0')
    heard.staged()
  }
  return { runner, client, heard, stage, pushed, mayQuit: () => gate.ask(retry) }
}

describe('an update', () => {
  test('is offered once it is downloaded and staged, and installed without a question', async () => {
    const { runner, client, heard, pushed, stage, mayQuit } = updates()
    expect(runner.run()).toEqual({ ok: false, reason: t.notify.updateNotReady })
    const stop = runner.watch()
    heard.staged()
    heard.downloaded('2.0.0')
    expect([runner.status(), pushed]).toEqual([{ ready: null }, []])
    stage()
    expect(pushed).toEqual([{ ready: '2.0.0' }])
    expect(runner.run()).toEqual({ ok: true })
    // The window hears the answer first.
    expect(client.quitAndInstall).not.toHaveBeenCalled()
    await settled()
    expect(client.quitAndInstall).toHaveBeenCalledOnce()
    expect(mayQuit()).toBe(true)
    stop()
  })

  test.each<[string, (given: ReturnType<typeof updates>) => void]>([
    ['reports it later', ({ heard }) => heard.error(new Error('No space\nat …'))],
    [
      'throws at once',
      ({ client }) =>
        client.quitAndInstall.mockImplementation(() => {
          throw new Error('No space')
        }),
    ],
  ])('that fails to install and %s leaves the question before the next quit', async (_, fail) => {
    const toasts = collectToasts()
    const given = updates()
    const stop = given.runner.watch()
    given.stage()
    given.runner.run()
    fail(given)
    await settled()
    expect(toasts).toEqual([t.notify.updateFailed('No space')])
    expect(given.pushed.at(-1)).toEqual({ ready: null })
    expect(given.mayQuit()).toBe(false)
    stop()
  })

  test('that can’t be looked for is one line a cause in the log, and never a toast', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    warn.mockClear()
    const toasts = collectToasts()
    const offline = () => Promise.reject(new Error('offline\ndetails'))
    const { runner, client } = updates({ check: offline })
    const stop = runner.watch()
    const next = async () => {
      await settled()
      vi.advanceTimersByTime(21_600_000)
      await settled()
    }
    await next()
    client.check.mockResolvedValueOnce({ download: null })
    await next()
    await next()
    stop()
    await next()
    expect([client.check.mock.calls.length, warn.mock.calls.length, toasts]).toEqual([4, 2, []])
    vi.useRealTimers()
  })

  test('that waits to be installed isn’t downloaded again', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    const { runner, client, stage } = updates()
    const stop = runner.watch()
    stage()
    vi.advanceTimersByTime(21_600_000)
    expect(client.check).toHaveBeenCalledOnce()
    stop()
    vi.useRealTimers()
  })

  test('is never looked for from the source tree', () => {
    const { runner, client } = updates({ packaged: false })
    runner.watch()()
    expect(client.check).not.toHaveBeenCalled()
  })
})
