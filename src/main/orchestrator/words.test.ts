import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { t } from '../../shared/i18n'
import { unsentNotice } from '../../shared/session/notices'
import { said } from '../../shared/session/test-events'
import { sessionHandlers } from './handlers'
import { openTestHub } from './test-hub'
import { sessionStarts, testWorld, until } from './test-world'

// What a person writes is in the conversation or still held, and `claude` gets it once.

const HI = { steps: [{ say: 'Hi' }] }

test('without claude a held note stays held, and its run says so', async () => {
  const world = testWorld()
  const { hub, launch, textsOf } = await world.open()
  const box = await launch({ pending: true })
  const { id } = box.record
  await hub.pending.add(id, 'Build the footer')
  vi.stubEnv('PATH', '/usr/bin:/bin')
  expect(await hub.pending.run(id)).toEqual({ ok: false, reason: t.session.pending.notSent })
  await until(() => box.card.state === 'exited')
  expect(hub.pending.list(id)).toMatchObject([{ text: 'Build the footer' }])
  expect(await textsOf(id)).toEqual([t.session.startFailed(t.setup.items.claude.note)])
})

test('when every start dies at once, the conversation says why, and that the words were not sent', async () => {
  const old = 'It looks like your version of Claude Code (2.1.200) needs an update.'
  const world = testWorld({ starts: [{ steps: [{ stderr: old }, { exit: 1 }] }] })
  const { hub, launch, textsOf } = await world.open()
  const box = await launch({ pending: true })
  const { id } = box.record
  await hub.pending.add(id, 'Build the footer')
  await hub.pending.run(id)
  await until(() => box.card.state === 'exited')
  expect(sessionStarts(world.its)).toHaveLength(5)
  expect(box.card.statusLine).toBe(t.session.startFailed(old))
  expect(await textsOf(id)).toEqual([
    'Build the footer',
    t.session.startFailed(old),
    t.session.notRead,
  ])
  expect(box.card.unread).toBe('Build the footer')
})

test('an answer that a dying claude can not read stays in the conversation, and its question closes', async () => {
  const question = { question: 'Where?', header: '', options: [{ label: 'Here' }] }
  // What it leaves behind holds its output open, so that its end isn't told yet.
  const world = testWorld({ turns: [{ steps: [{ orphan: 2000 }, { ask: [question] }] }] })
  const { hub, launch } = await world.open()
  const session = await launch()
  const { id } = session.record
  hub.sending.send(id, 'Ask me')
  await until(() => session.card.question)
  process.kill(sessionStarts(world.its)[0]!.pid, 'SIGKILL')
  await until(() => session.driver?.listening === false)
  hub.permissions.answer(id, session.openRequests[0]!, { 'Where?': 'Under the stairs' })
  await until(() => session.card.state === 'exited')
  const events = (await hub.views.historyEvents(id)).map(({ event }) => event)
  expect(events).toContainEqual(unsentNotice('Under the stairs'))
  expect(events.find(({ kind }) => kind === 'permission_response')).toBeUndefined()
  expect(events.find(({ kind }) => kind === 'permission_cancel')).toMatchObject({ lost: true })
})

test('the output of a "!" command waits behind a command of claude itself', async () => {
  const world = testWorld({ turns: [HI] })
  const { hub, launch, ask } = await world.open()
  const session = await launch()
  const { id } = session.record
  await until(() => session.slashCommands.length)
  hub.shells.run(id, 'echo seen')
  await until(() => session.snapshot.shellBlocks.length)
  await ask(id, '/model sonnet')
  await ask(id, 'What did I run?')
  const written = world.its
    .recorded('claude', 'stdin')
    .map(({ line }) => JSON.parse(line))
    .flatMap(({ type, message }) => (type === 'user' ? [JSON.stringify(message)] : []))
  expect(written[0]).toContain('"/model sonnet"')
  expect(written[1]).toMatch(/seen.*What did I run/)
})

test('what was written behind a turn that claude never ended waits for the next', async () => {
  const crash = { if: { text: 'crash' }, steps: [{ until: '/tmp/never' }] }
  const world = testWorld({ turns: [crash] })
  const { hub, launch } = await world.open()
  const session = await launch()
  const { id } = session.record
  hub.sending.send(id, 'Work until you crash')
  hub.sending.send(id, 'And then the footer')
  const read = () =>
    world.its.recorded('claude', 'stdin').some(({ line }) => line.includes('footer'))
  await until(read)
  process.kill(sessionStarts(world.its)[0]!.pid, 'SIGKILL')
  await until(() => session.card.state === 'exited')
  expect(hub.pending.list(id).map(({ text }) => text)).toEqual(['And then the footer'])
})

test('words that the end of the application overtakes wait for the next turn', async () => {
  const world = testWorld({ turns: [HI] })
  const { launch, close, ...before } = await world.open()
  const { id } = (await launch()).record
  before.hub.sending.send(id, 'One more thing')
  await close()
  const { hub } = await world.open()
  expect(hub.registry.get(id)!.card.unread).toBe('One more thing')
  await hub.resuming.resumeSession(id)
  sessionHandlers(hub).send(id, 'And this')
  await until(() => hub.registry.get(id)!.completedTurns === 1)
  expect(hub.registry.get(id)!.snapshot.request).toBe('1. One more thing\n\n2. And this')
  expect(hub.pending.list(id)).toEqual([])
})

test('whatever ends the application, words that claude got are in the conversation, and there only', async () => {
  const world = testWorld()
  const { at, folder, root } = world
  // What the next start would find, were the application killed at that moment.
  const killed = (name: string) => ({ run: `cp -r '${at('')}' '${join(folder, name)}'` })
  const isKnown = join(folder, 'is-known')
  const steps = [killed('read'), { until: isKnown }, killed('known')]
  world.its.claude({ turns: [{ times: 1, steps }, HI] })
  for (const name of ['read', 'known']) mkdirSync(join(folder, name))
  const { hub, launch } = await world.open()
  const session = await launch()
  const { id } = session.record
  await hub.pending.add(id, 'Build the footer')
  for (let line = 0; line < 5000; line++) session.recordEvent(said(`A busy session: ${line}`))
  expect(await hub.pending.run(id)).toEqual({ ok: true })
  expect(hub.pending.list(id)).toEqual([])
  const eventsOf = async (kind: string, { views } = hub) =>
    (await views.historyEvents(id)).flatMap(({ event }) => (event.kind === kind ? event : []))
  await until(async () => (await eventsOf('taken_up')).length)
  writeFileSync(isKnown, '')
  await until(() => session.completedTurns === 1)

  const leftBy = async (name: string) => {
    const next = await openTestHub({ folder: join(folder, name), root })
    onTestFinished(next.close)
    return { told: await eventsOf('user_echo', next.hub), held: next.hub.pending.list(id) }
  }
  const told = [{ text: 'Build the footer' }]
  expect(await leftBy('read')).toMatchObject({ told })
  expect(await leftBy('known')).toMatchObject({ told, held: [] })
})
