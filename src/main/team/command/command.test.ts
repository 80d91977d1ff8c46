import { execFile, spawn } from 'node:child_process'
import { chmodSync, chownSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { eventually } from '../../../../test/wait'
import { setLocale, t } from '../../../shared/i18n'
import type { CommandReply } from '../../../shared/team/command-reply'
import { type CommandRequest, startTeamServer } from './server'
import { teamShim } from './shim'
import { teamSocketPath } from './socket-path'

beforeEach(() => setLocale('en'))

const WORDS = `お茶 "quoted" 'it' & # % + = @file\n  --new "lines"\\ $HOME \`ls\` {a,b}[1-9]`

/** The real command against the real server, which notes what reaches it. */
async function openCommand(
  reply: CommandReply | Promise<CommandReply> = { ok: true, text: 'fine' },
) {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-command-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const socketPath = join(folder, 'run', 'team.sock')
  const command = join(folder, 'vantrel')
  writeFileSync(command, teamShim())
  chmodSync(command, 0o755)
  const calls: CommandRequest[] = []
  const close = await startTeamServer(socketPath, async request => {
    calls.push(request)
    return reply
  })
  onTestFinished(close)
  const env: NodeJS.ProcessEnv = {
    ...process.env,
    VANTREL_SOCKET: socketPath,
    VANTREL_SESSION_TOKEN: 'secret',
    http_proxy: 'http://127.0.0.1:9',
  }
  /** Without `input` the shell's own standard input stays open. */
  const run = (args: string[], input?: string, shell = '/bin/sh') =>
    new Promise<{ code: number | null; out: string }>(resolve => {
      const child = spawn(shell, [command, ...args], { env, stdio: ['pipe', 'pipe', 'pipe'] })
      let out = ''
      for (const stream of [child.stdout, child.stderr]) stream.on('data', text => (out += text))
      child.on('close', code => resolve({ code, out }))
      if (input !== undefined) child.stdin.end(input)
    })
  return { calls, close, command, env, run, socketPath }
}

test.each(['/bin/sh', '/bin/bash'])('words reach the application as typed, by %s', async shell => {
  const { calls, run } = await openCommand()
  const cases: [args: string[], input: string | undefined, call: Partial<CommandRequest>][] = [
    [[], undefined, { verb: 'help', to: '', q: '' }],
    [['sessions'], undefined, { verb: 'sessions', to: '' }],
    [['ask', '1a2b', WORDS], undefined, { verb: 'ask', to: '1a2b', q: WORDS, body: '' }],
    [['spawn', WORDS, 'a', ' b  c'], undefined, { verb: 'spawn', to: WORDS, q: 'a  b  c' }],
    [['report', '--policy', '@x'], undefined, { verb: 'report', to: '', q: '--policy @x' }],
    [['../お茶?to=x', '-q'], undefined, { verb: '../お茶?to=x', to: '-q' }],
    [
      ['rule', 'set', 'tea', '--paths', '*.ts'],
      WORDS,
      { to: 'set', q: 'tea --paths *.ts', body: WORDS },
    ],
    [['compose'], `${WORDS}\n`, { verb: 'compose', to: '', body: `${WORDS}\n` }],
    [['rule', 'show', 'tea'], undefined, { to: 'show', q: 'tea', body: '' }],
  ]
  for (const [args, input, call] of cases) {
    expect(await run(args, input, shell)).toEqual({ code: 0, out: 'fine\n' })
    expect(calls.at(-1)).toMatchObject({ ...call, token: 'secret' })
  }
})

test('other users of the computer read no token, and answer nobody', async () => {
  const { env, run } = await openCommand()
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-curl-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'curl'), '#!/bin/sh\necho "$@"\n', { mode: 0o755 })
  env.PATH = `${folder}:${env.PATH}`
  const { code, out } = await run(['ask', '1a2b', 'words'])
  expect(code).toBe(0)
  expect(out).toContain('q=words')
  expect(out).not.toContain('secret')

  const isRoot = process.getuid?.() === 0
  const theirs = isRoot ? join(folder, 'theirs') : '/dev/null'
  if (isRoot) writeFileSync(theirs, '')
  if (isRoot) chownSync(theirs, 1, 1)
  env.VANTREL_SOCKET = theirs
  expect(await run(['help'])).toMatchObject({ code: 1, out: expect.stringContaining('no answer') })
})

test('a refusal ends the command with a failure, and so does an application that is gone', async () => {
  const { close, command, run, socketPath } = await openCommand({ ok: false, text: 'お断り' })
  expect(statSync(socketPath).mode & 0o777).toBe(0o600)
  expect(await run(['help'])).toEqual({ code: 1, out: 'お断り\n' })
  close()
  expect(await run(['help'])).toMatchObject({ code: 1, out: expect.stringContaining('no answer') })
  const outside = await new Promise(resolve => {
    execFile(command, ['help'], { env: { PATH: process.env.PATH } }, error => resolve(error?.code))
  })
  expect(outside).toBe(2)
})

test('what is too long is refused, and the caller reads why', async () => {
  const { calls, run } = await openCommand()
  // "q=&body=" counts too.
  const fits = 'x'.repeat(1_048_576 - 8)
  expect(await run(['memory', 'set'], fits)).toEqual({ code: 0, out: 'fine\n' })
  expect(calls.at(-1)?.body).toBe(fits)
  for (const more of [`${fits}x`, 'x'.repeat(20e6)]) {
    const refused = { code: 1, out: `${t.prompt.team.refused.tooLong}\n` }
    expect(await run(['memory', 'set'], more)).toEqual(refused)
  }
  expect(calls).toHaveLength(1)
})

test('the application hears when a session waits for its answer no longer', async () => {
  const { calls, command, env } = await openCommand(new Promise(() => {}))
  const { pid } = spawn(command, ['read', 'x'], { env, detached: true, stdio: 'ignore' })
  await eventually(() => expect(calls[0]?.gone?.aborted).toBe(false))
  process.kill(-pid!)
  await eventually(() => expect(calls[0]?.gone?.aborted).toBe(true))
})

test('the socket’s path fits into what macOS takes', () => {
  expect(teamSocketPath('/state')).toBe('/state/run/team.sock')
  const long = `/${'お'.repeat(40)}`
  expect(teamSocketPath(long)).toMatch(/^\/tmp\/vantrel-team-[0-9a-f]{12}\.sock$/)
  expect(teamSocketPath(`${long}b`)).not.toBe(teamSocketPath(long))
})
