import { execFile } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { commit, git, makeTestRepo, type TestRepo, write } from '../git/test-repo'
import { openTrash } from './test-trash'

vi.setConfig({ testTimeout: 180_000, hookTimeout: 60_000 })

let built: TestRepo
beforeAll(async () => {
  built = makeTestRepo()
  await build({
    configFile: false,
    logLevel: 'silent',
    build: { ssr: 'src/main/trash/test-trash-run.ts', outDir: join(built.folder, 'run') },
  })
})
afterAll(() => built.dispose())

const start = (place: TestRepo, action: string, killAt: number) =>
  promisify(execFile)(process.execPath, [
    join(built.folder, 'run', 'test-trash-run.js'),
    JSON.stringify(place),
    action,
    `${killAt}`,
  ])

/** The step at which the run was killed; null when it had ended before. */
async function killAndStartAgain(
  action: 'restore' | 'purge',
  killAt: number,
  check: (place: TestRepo, work: string) => void,
): Promise<string | null> {
  const place = makeTestRepo()
  try {
    const app = await openTrash(place)
    const record = await app.launch('one')
    git(record.worktreePath!, 'branch', '--move', 'renamed')
    const work = commit(record.worktreePath!, { 'work.txt': 'work' })
    write(place.folder, { 'sessions/id-one/events.jsonl': '' })
    await app.trash(record)
    app.book.dispose()

    const killed = await start(place, action, killAt).then(
      () => null,
      error => error,
    )
    if (killed === null) return null
    expect(killed).toMatchObject({ signal: 'SIGKILL' })
    await start(place, action, 0)
    check(place, work)
    return killed.stdout.trim().split('\n').at(-1)
  } finally {
    place.dispose()
  }
}

async function killAtEachStep(
  action: 'restore' | 'purge',
  check: (place: TestRepo, work: string) => void,
): Promise<string[]> {
  const steps: string[] = []
  for (;;) {
    const next = [1, 2, 3, 4].map(ahead => killAndStartAgain(action, steps.length + ahead, check))
    const reached = (await Promise.all(next)).filter(step => step !== null)
    steps.push(...reached)
    if (reached.length < next.length) return steps
  }
}

const idsIn = (place: TestRepo, file: string, key: string) =>
  JSON.parse(readFileSync(join(place.folder, file), 'utf8'))[key].map(
    (row: { id?: string; record?: { id: string } }) => row.id ?? row.record?.id,
  )

test('a restore killed at any step and started again brings the session back once', async () => {
  const steps = await killAtEachStep('restore', (place, work) => {
    expect(idsIn(place, 'sessions.json', 'sessions')).toEqual(['id-one'])
    expect(idsIn(place, 'trash.json', 'entries')).toEqual([])
    const [row] = JSON.parse(readFileSync(join(place.folder, 'sessions.json'), 'utf8')).sessions
    expect(git(row.worktreePath, 'rev-parse', 'HEAD')).toBe(work)
    expect(git(row.worktreePath, 'symbolic-ref', '--short', 'HEAD')).toBe('renamed')
    expect(git(row.worktreePath, 'status', '--porcelain')).toBe('')
  })
  expect(steps).toContain('SessionStore upsert')
  expect(steps.length).toBeGreaterThan(4)
})

test('a deletion killed at any step and started again leaves nothing behind', async () => {
  const steps = await killAtEachStep('purge', place => {
    expect(idsIn(place, 'sessions.json', 'sessions')).toEqual([])
    expect(idsIn(place, 'trash.json', 'entries')).toEqual([])
    expect(git(place.repo, 'branch', '--format=%(refname:short)')).toBe('main')
    expect(existsSync(join(place.folder, 'sessions', 'id-one'))).toBe(false)
  })
  expect(steps).toContain('discardLog')
})
