import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import { projectFolders } from '../accounts/transcript-path'
import { record } from '../session/test-kit'
import { collectImportSource, spansFromTranscript } from './past-work'
import { WorktimeBook } from './worktime-book'

const START = Date.parse('2026-06-10T10:00:00Z')
const SECOND = 1000

let home: string
beforeEach(() => {
  home = realpathSync(mkdtempSync(join(tmpdir(), 'past-work-')))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true, force: true })
})

function write(path: string, lines: unknown[]): string {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, lines.map(line => `${JSON.stringify(line)}\n`).join(''))
  return path
}

/** A line so many seconds after the start. */
function line(seconds: number, type: string, content: unknown, more = {}) {
  const timestamp = new Date(START + seconds * SECOND).toISOString()
  return { type, timestamp, message: { content }, ...more }
}
const ask = (seconds: number) => line(seconds, 'user', 'Do it')
const reply = (seconds: number) => line(seconds, 'assistant', [{ type: 'text', text: 'Done' }])
const result = (seconds: number) => line(seconds, 'user', [{ type: 'tool_result', content: 'ok' }])

test.each<[string, unknown[], [number, number][]]>([
  ['tools answer within a turn', [ask(0), reply(5), result(300), reply(310)], [[0, 310]]],
  [
    'an instruction begins anew',
    [ask(0), reply(5), ask(60), reply(70)],
    [
      [0, 5],
      [60, 70],
    ],
  ],
  [
    'a text that the system puts in is no instruction',
    [ask(0), line(5, 'user', 'A skill', { isMeta: true }), reply(9)],
    [[0, 9]],
  ],
  [
    'ten minutes of silence',
    [ask(0), result(600), reply(1200.001), reply(1201)],
    [
      [0, 600],
      [1200.001, 1201],
    ],
  ],
  ['lines out of their order', [reply(5), ask(0), reply(3)], [[0, 5]]],
  ['a single line', [ask(0)], []],
  ['what tells no time', [line(0, 'summary', ''), { type: 'user', timestamp: 'x' }, [], 7], []],
])('%s', async (_, lines, spans) => {
  const found = await spansFromTranscript(write(join(home, 't.jsonl'), lines))
  const told = found.map(({ start, end }) => [start, end].map(time => (time - START) / SECOND))
  expect(told).toEqual(spans)
})

test('hours from before the record are found once, wherever claude kept them', async () => {
  const stateDir = join(home, '.vantrel')
  const own = join(home, 'own-claude')
  vi.stubEnv('CLAUDE_CONFIG_DIR', own)
  const worktree = join(home, 'work.trees/tea_1')
  const [usual, other] = projectFolders(worktree)
  expect(other).not.toBe(usual)
  write(join(own, 'projects', usual, 'one.jsonl'), [ask(0), reply(10)])
  write(join(own, 'projects', usual, 'one/subagents/agent.jsonl'), [ask(2), reply(20)])
  write(join(home, '.claude/projects', other, 'two.jsonl'), [ask(100), reply(110), ask(200)])
  write(join(stateDir, 'accounts/second/projects', usual, 'three.jsonl'), [ask(300), reply(900)])
  write(join(own, 'projects/-elsewhere/four.jsonl'), [ask(0), reply(10)])
  const records = [record('s1', { worktreePath: worktree }), record('never-started')]
  const source = await collectImportSource(stateDir, records, home)

  const file = join(stateDir, 'worktime.jsonl')
  let now = START + 600 * SECOND
  const open = () =>
    new WorktimeBook({ file, repoOf: async () => 'acme/tea', now: () => now, newId: () => 'live' })
  const book = open()
  // The session goes on at once: from here on its time is recorded as it passes.
  const card = makeCard({ sessionId: 's1', state: 'running' })
  book.observe([card])
  now += 60 * SECOND
  await book.importPast(source)
  book.checkpoint()
  const spans = (await book.spans()).sort((a, b) => (a.id < b.id ? -1 : 1))
  expect(spans.map(({ id, start, end }) => [id, start - START, end - START])).toEqual([
    ['import:s1:agent.jsonl:0', 2000, 20_000],
    ['import:s1:one.jsonl:0', 0, 10_000],
    ['import:s1:three.jsonl:0', 300_000, 600_000],
    ['import:s1:two.jsonl:0', 100_000, 110_000],
    ['live', 600_000, 660_000],
  ])
  expect(spans[0]).toMatchObject({ sessionId: 's1', repo: 'acme/tea', source: 'import' })

  const again = open()
  await again.compact()
  const before = readFileSync(file, 'utf8')
  expect(before.trimEnd().split('\n').at(-1)).toBe(
    JSON.stringify({ kind: 'imported', until: START + 600 * SECOND }),
  )
  rmSync(own, { recursive: true })
  await again.importPast(source)
  expect(readFileSync(file, 'utf8')).toBe(before)
})
