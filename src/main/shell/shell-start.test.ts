import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { t } from '../../shared/i18n'
import { collectToasts } from '../session/test-kit'
import { debugPort } from './debug-port'
import { openLogFile, teeConsole } from './log-file'
import { startStep } from './start-step'
import { resolveStateDir } from './state-dir'

describe('the state folder', () => {
  test.each([
    [{ VANTREL_HOME: ' rel ' }, [], '/cwd/rel'],
    [{ VANTREL_HOME: '  ', QUORL_HOME: '/old' }, [], '/old'],
    [{ VANTREL_HOME: '/new', QUORL_HOME: '/old' }, [], '/new'],
    [{}, [], '/home/.vantrel'],
    [{}, ['/home/.quorl'], '/home/.quorl'],
    [{}, ['/home/.quorl', '/home/.vantrel'], '/home/.vantrel'],
  ])('%o with %o there is %s', (env, there: string[], expected) => {
    const exists = (path: string) => there.includes(path)
    expect(resolveStateDir(env, '/home', '/cwd', exists)).toBe(expected)
  })
})

test('the debug port opens only on a sound request in a development run', () => {
  const port = (value: string, packaged = false, server = 'http://localhost:5173') =>
    debugPort({ VANTREL_DEBUG_PORT: value, ELECTRON_RENDERER_URL: server }, packaged)
  expect(['1024', ' 65535 '].map(value => port(value))).toEqual([1024, 65535])
  const refused = ['1023', '65536', '9222x', '', '-9222', '9e3'].map(value => port(value))
  expect([...refused, port('9222', true), port('9222', false, '')]).toEqual(Array(8).fill(null))
})

test('a step of the start that fails is told, and holds nothing up', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const toasts = collectToasts()
  await startStep('a.json', () => Promise.reject(new Error('no disk')))
  await startStep('b.json', () => {
    throw new Error('no disk')
  })
  expect(toasts).toEqual(['a.json', 'b.json'].map(it => t.session.startStepFailed(it, 'no disk')))
  vi.restoreAllMocks()
})

describe('the log', () => {
  let state: string
  const logs = () => readdirSync(join(state, 'logs')).sort()
  const read = (name: string) => readFileSync(join(state, 'logs', name), 'utf8')
  beforeEach(() => {
    state = mkdtempSync(join(tmpdir(), 'log-'))
  })
  afterEach(() => rmSync(state, { recursive: true, force: true }))

  test('starts a file a day, keeps seven days and never loses an earlier line', () => {
    mkdirSync(join(state, 'logs'))
    const names = [
      'main-2026-03-03.log',
      'main-2026-03-04.log',
      'main-2026-03-09.log',
      'notes-1.log',
    ]
    for (const name of names) writeFileSync(join(state, 'logs', name), 'old\n')
    writeFileSync(join(state, 'logs/main.log'), 'yesterday\n')
    const yesterday = new Date(2026, 2, 9, 23, 0)
    utimesSync(join(state, 'logs/main.log'), yesterday, yesterday)

    let now = new Date(2026, 2, 10, 9, 8, 7)
    const log = openLogFile(state, () => now)
    log.write('INFO today')
    expect(logs()).toEqual([
      'main-2026-03-04.log',
      'main-2026-03-09.log',
      'main.log',
      'notes-1.log',
    ])
    expect(read('main-2026-03-09.log')).toBe('old\nyesterday\n')
    expect(read('main.log')).toBe('09:08:07 INFO today\n')

    now = new Date(2026, 2, 11, 0, 0, 1)
    log.write('INFO after midnight')
    expect(read('main-2026-03-10.log')).toBe('09:08:07 INFO today\n')
    expect(read('main.log')).toBe('00:00:01 INFO after midnight\n')
    expect(logs()).not.toContain('main-2026-03-04.log')
  })

  test('has one line for each console call, and its failure stays its own', () => {
    const printed: unknown[][] = []
    const print = (...args: unknown[]) => void printed.push(args)
    const target = { log: print, warn: print, error: print } as unknown as Console
    const log = openLogFile(state, () => new Date(2026, 0, 1, 1, 2, 3))
    teeConsole(target, log)
    target.log('%s of %d', 'one', 2)
    target.error('broken', new Error('two\r\nlines'))
    const [first, second, ...rest] = read('main.log').split('\n')
    expect(first).toBe('01:02:03 INFO one of 2')
    expect(second).toMatch(/^01:02:03 ERROR broken Error: two ⏎ lines ⏎ {5}at /)
    expect(rest).toEqual([''])
    expect(printed).toHaveLength(2)

    rmSync(state, { recursive: true })
    target.warn('unheard')
    expect(printed).toHaveLength(3)
  })
})
