import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { git, write } from '../../src/main/git/test-repo'
import { parseQuestions } from '../../src/shared/session/questions'
import { isAlive } from '../wait'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

journey('a session works, asks, is stopped, moves, goes to the trash and comes back', async kit => {
  const { repo, folder } = kit.clone()
  const { standIns: its } = kit
  // Somebody has to approve it.
  its.claude({ login: { after: 500 } })
  const processes = () =>
    its.recorded('claude').filter(({ args }) => args.includes('--permission-prompt-tool'))
  const app = await kit.start()
  const { quorl, reaches, eventsOf, tell, launch } = sessionsOn(await kit.attach(app))

  // What the user gave this repository.
  mkdirSync(join(its.home, 'Applications/Safari.app'), { recursive: true })
  const safari = { browser: 'com.apple.Safari', profile: null }
  expect(await quorl.setRepoBrowser(repo, safari)).toEqual({ ok: true })
  const { key } = await quorl.repoBrowser(repo)
  write(join(app.stateDir, 'repo-instructions', key ?? ''), { 'CLAUDE.md': 'Be brief.' })
  write(repo, { '.envrc': 'export PORT=4000', '.git/info/exclude': '.envrc' })
  execFileSync('direnv', ['allow'], { cwd: repo, env: its.env })

  const id = await launch(repo)
  await tell(id, 'Write about tea')
  const [first] = processes()
  const shim = expect.stringContaining('browser-shim/com.apple.Safari')
  expect(first?.env).toMatchObject({ PORT: '4000', BROWSER: shim })
  expect(readFileSync(join(first?.cwd ?? '', '../CLAUDE.md'), 'utf8')).toBe('Be brief.\n')
  const commits = async () => (await quorl.getCommits(id)).commits?.map(({ subject }) => subject)
  expect(await commits()).toEqual(['Add notes: Write about tea'])
  // The main clone stays as it was.
  expect(git(repo, 'status', '--porcelain')).toBe('')

  await quorl.send(id, 'Ask me something')
  await reaches(id, 'waiting_permission')
  const request = (await eventsOf(id)).find(event => event.kind === 'permission_request')
  const [question] = parseQuestions(request?.input)
  const answer = question?.options[0]?.label ?? ''
  await quorl.answerQuestions(id, request?.requestId ?? '', { [question?.question ?? '']: answer })
  await reaches(id, 'waiting_input')
  expect(JSON.stringify(await eventsOf(id))).toContain(answer)

  await quorl.send(id, 'Think long')
  await reaches(id, 'running')
  await quorl.interrupt(id)
  await reaches(id, 'waiting_input')

  // Another account pays from now on, and the conversation goes along.
  const added = await quorl.addAccount({ kind: 'login' })
  if (!added.ok) throw new Error(added.reason)
  expect((await quorl.beginAccountLogin(added.id)).ok).toBe(true)
  await until(async () =>
    (await quorl.getAccounts()).accounts.some(
      ({ id, ready, identity }) => id === added.id && ready && identity,
    ),
  )
  expect(await quorl.setRepoAccount(repo, added.id)).toEqual({ ok: true })
  expect(await quorl.restartWithAccount(id)).toEqual({ ok: true })
  const second = await until(() => processes()[1])
  expect(second.env.CLAUDE_CONFIG_DIR).toContain(added.id)
  expect(second.args).toContain('--resume')
  await tell(id, 'Write about milk')
  expect(await commits()).toHaveLength(2)

  expect(await quorl.remove(id)).toEqual({ removed: true })
  expect(await quorl.listSessions()).toEqual([])
  expect(git(repo, 'worktree', 'list', '--porcelain').match(/^worktree /gm)).toHaveLength(1)
  expect((await quorl.listTrash()).items).toMatchObject([{ sessionId: id }])
  expect(await quorl.restoreTrash(id)).toEqual({ ok: true })
  await quorl.resume(id)
  await reaches(id, 'waiting_input')
  expect(await commits()).toHaveLength(2)

  // In the middle of everything the application ends, and leaves nothing running.
  await quorl.send(id, 'Think long')
  await reaches(id, 'running')
  const pids = { shell: join(folder, 'shell'), terminal: join(folder, 'terminal') }
  await quorl.runShell(id, `trap "" TERM HUP; echo $$ > ${pids.shell}; sleep 1000`)
  await quorl.openTerminal(id, { cols: 80, rows: 24 })
  await quorl.writeTerminal(id, `sh -c 'echo $$ > ${pids.terminal}; sleep 1000'\n`)
  const readPid = (file: string) => Number(existsSync(file) && readFileSync(file, 'utf8'))
  await until(() => readPid(pids.shell) && readPid(pids.terminal))
  expect(await app.quit()).toBe(0)
  expect([...processes().map(({ pid }) => pid), readPid(pids.shell)].filter(isAlive)).toEqual([])
  // Nobody waits for what can do no harm, but it ends too.
  const others = [...its.recorded('claude').map(({ pid }) => pid), readPid(pids.terminal)]
  await until(() => !others.some(isAlive))

  // Five weeks later, the next start takes it up where it was, and starts nothing by itself.
  const conversations = join(app.stateDir, 'accounts', added.id, 'projects')
  const then = Date.now() / 1000 - 35 * 86_400
  for (const name of readdirSync(conversations, { recursive: true, encoding: 'utf8' })) {
    utimesSync(join(conversations, name), then, then)
  }
  const before = processes().length
  const next = sessionsOn(await kit.attach(await kit.start()))
  expect(await next.card(id)).toMatchObject({ state: 'dormant', firstRequest: 'Write about tea' })
  expect(processes()).toHaveLength(before)
  await next.quorl.resume(id)
  await next.tell(id, 'Write about sugar')
  expect((await next.quorl.getCommits(id)).commits).toHaveLength(3)
  expect(processes().slice(before)).toMatchObject([{ args: expect.arrayContaining(['--resume']) }])
})

journey('an account that isn’t logged in starts nothing and leaves nothing', async kit => {
  const { repo } = kit.clone()
  kit.standIns.claude({ auth: { loggedIn: false } })
  const app = await kit.start()
  const { quorl } = sessionsOn(await kit.attach(app))
  await until(async () => (await quorl.getAccounts()).accounts[0]?.check === 'done')
  expect(await quorl.launch(repo)).toMatchObject({ ok: false, blockedAccountId: 'default' })
  expect(await quorl.listSessions()).toEqual([])
  expect(await app.quit()).toBe(0)
  expect(existsSync(join(app.stateDir, 'sessions.json'))).toBe(false)
  expect(git(repo, 'worktree', 'list', '--porcelain').match(/^worktree /gm)).toHaveLength(1)
  expect(git(repo, 'branch', '--format=%(refname:short)')).toBe('main')
})
