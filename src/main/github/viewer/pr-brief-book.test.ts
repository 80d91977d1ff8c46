import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { GithubRef, PrMaterialResult } from '../../../shared/github/github-view'
import type { PrBriefView } from '../../../shared/github/pr-brief'
import { t } from '../../../shared/i18n'
import { echo } from '../../../shared/session/test-events'
import { isAlive, testWorld, until } from '../../orchestrator/test-world'
import { createBriefSpawner } from '../../side-runs/brief-spawner'
import { ledgersWritten } from '../../stores/json-file'
import { PrBriefBook } from './pr-brief-book'
import { PrBriefStore } from './pr-brief-store'
import type { PrSources } from './pr-sources'

const REF: GithubRef = { owner: 'Acme', repo: 'Shop', number: 7 }
const PR = {
  title: 'Hours',
  body: '',
  changedFiles: 1,
  additions: 1,
  deletions: 0,
  files: null,
  comments: [],
}
const READ: PrMaterialResult = {
  ok: true,
  headRef: 'work',
  headOid: 'c1',
  isCrossRepository: false,
  pr: PR,
}

const MADE_HERE = { session: { events: [], spec: null }, env: undefined }

function opened(sideRuns: object[] = [], sources: Partial<PrSources> = {}) {
  const world = testWorld({ sideRuns })
  const views: PrBriefView[] = []
  const open = () =>
    new PrBriefBook({
      readPr: async () => READ,
      sessionOf: async () => null,
      payerOf: key => ({ ok: true, env: { PAYS: key } }),
      ...sources,
      spawn: createBriefSpawner(),
      store: new PrBriefStore(world.at('')),
      push: (_, ...args) => void views.push(args[0] as PrBriefView),
    })
  const state = () => views.at(-1)?.state
  return { world, views, state, open, runs: () => world.its.recorded('claude') }
}

test('a page is written once, shown while it grows, and kept beyond the application’s end', async () => {
  const events = [echo('Do it for the guests')]
  const env = { PAYS: 'session' }
  const its = opened([], { sessionOf: async () => ({ session: { events, spec: null }, env }) })
  const { views, runs } = its
  const book = its.open()
  const both = await Promise.all([book.open(REF), book.open({ ...REF, owner: 'acme' })])
  expect(both).toMatchObject([{ state: 'making' }, { state: 'making' }])
  expect(book.ready(REF)).toBeNull()
  await until(() => its.state() === 'ready')
  expect(runs()).toMatchObject([{ env: { PAYS: 'session' } }])
  expect(runs()[0]!.args.join(' ')).toMatch(
    /^-p --model sonnet --safe-mode --tools {2}--system-prompt/,
  )
  expect(
    its.world.its
      .recorded('claude', 'stdin')
      .map(({ line }) => line)
      .join('\n'),
  ).toContain('Do it for the guests')
  const phases = views.findLast(({ state }) => state === 'making')?.phases
  expect(phases).toEqual(['gathering', 'starting', 'reading', 'thinking', 'writing'])
  const grown = views.map(({ brief }) => JSON.stringify(brief).length)
  expect(grown).toEqual(grown.toSorted((a, b) => a - b))
  const ready = views.at(-1)!
  expect(ready).toMatchObject({ key: 'acme/shop#7', source: 'session', headOid: 'c1' })
  expect(book.ready(REF)).toEqual(ready.brief)

  await ledgersWritten()
  const next = its.open()
  expect(await next.open(REF)).toEqual({ ...ready, phases: undefined })
  expect(runs()).toHaveLength(1)
})

test('a rewrite ends the one before it, of which nothing more is told', async () => {
  const begun = join(tmpdir(), `page-${randomUUID()}`)
  onTestFinished(() => rmSync(begun, { force: true }))
  const its = opened([{ times: 1, steps: [{ touch: begun }, { hang: true }] }])
  const book = its.open()
  await book.remake(REF)
  await until(() => existsSync(begun))
  const [, second] = await Promise.all([book.remake(REF), book.remake(REF)])
  await until(() => its.state() === 'ready')
  await until(() => !isAlive(its.runs()[0]!.pid))
  expect(its.runs()).toHaveLength(2)
  expect(its.runs()[1]!.env.PAYS).toBe('acme/shop')
  expect(second.state).toBe('making')
  expect(its.views.filter(({ state }) => state === 'failed')).toEqual([])

  const told = its.views.length
  await book.remake(REF)
  book.dispose()
  await until(() => !its.runs().some(({ pid }) => isAlive(pid)))
  expect(its.views.slice(told).map(({ state }) => state)).toEqual(['making', 'making'])
  expect((await book.open(REF)).state).not.toBe('failed')
})

test('about a pull request that no session here made, nothing is written unasked', async () => {
  const its = opened()
  const book = its.open()
  expect(await book.open(REF)).toMatchObject({ state: 'offered', source: 'pr', brief: {} })
  expect((await book.open(REF)).state).toBe('offered')
  expect(its.runs()).toEqual([])
  await book.remake(REF)
  await until(() => its.state() === 'ready')
  expect(its.runs()).toHaveLength(1)
})

test('a page that failed keeps what was written, and begins anew when it is opened', async () => {
  const written = { type: 'input_json_delta', partial_json: '{"summary":"Guests see' }
  const event = { type: 'content_block_delta', delta: written }
  const half = `${JSON.stringify({ type: 'stream_event', event })}\n`
  const answers = [{ ok: false, reason: 'HTTP 502' } as const]
  const its = opened(
    [{ times: 1, steps: [{ raw: half }, { stderr: 'Out of memory' }, { exit: 7 }] }],
    { readPr: async () => answers.pop() ?? READ, sessionOf: async () => MADE_HERE },
  )
  const book = its.open()
  expect(await book.open(REF)).toMatchObject({ state: 'failed', error: 'HTTP 502' })
  expect((await book.open(REF)).state).toBe('making')
  await until(() => its.state() === 'failed')
  expect(its.views.at(-1)).toMatchObject({
    brief: { summary: 'Guests see' },
    error: t.github.understand.exited(7, 'Out of memory'),
  })
  await book.open(REF)
  await until(() => its.state() === 'ready')

  await ledgersWritten()
  answers.push({ ok: false, reason: 'HTTP 502' })
  expect((await book.remake(REF)).state).toBe('failed')
  // The one before it can still be read.
  expect((await book.open(REF)).state).toBe('ready')
})

test('memory holds the last twenty, and the disk all that are whole', async () => {
  const its = opened()
  const store = new PrBriefStore(its.world.at(''))
  const refs = Array.from({ length: 21 }, (_, i) => ({ ...REF, number: i + 1 }))
  for (const ref of refs) {
    const record = { headOid: 'c', source: 'pr', model: 'm', createdAt: '' } as const
    store.write(ref, { ...record, brief: { summary: `Old ${ref.number}` } })
    store.write(ref, { ...record, brief: { summary: `New ${ref.number}` } })
  }
  await ledgersWritten()
  const book = its.open()
  for (const ref of refs) await book.open(ref)
  expect(refs.map(ref => book.ready(ref) !== null)).toEqual(refs.map((_, i) => i > 0))
  expect(await book.open(refs[0]!)).toMatchObject({ state: 'ready', brief: { summary: 'New 1' } })
  expect(its.runs()).toEqual([])

  const damaged = its.world.at('pr-briefs/acme/shop/30.json')
  mkdirSync(dirname(damaged), { recursive: true })
  const kept = (fields: object) => {
    writeFileSync(damaged, JSON.stringify({ headOid: 'c', source: 'pr', brief: {}, ...fields }))
    return store.read({ ...REF, number: 30 })
  }
  for (const fields of [{ headOid: null }, { source: 'x' }, { brief: 'x' }]) {
    expect(await kept(fields)).toBeNull()
  }
  const risks = [{ headline: 'One', revertible: 'perhaps' }, null, { risk: 3 }]
  const { brief } = (await kept({ brief: { summary: 1, decisions: {}, risks } }))!
  expect(brief).toEqual({ risks: [{ headline: 'One' }] })
  for (const ref of [
    { ...REF, number: 0 },
    { ...REF, repo: '..' },
  ]) {
    expect(await store.read(ref)).toBeNull()
  }
})
