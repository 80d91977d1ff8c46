import { existsSync, mkdirSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { until } from '../../../test/wait'
import { withStandIns } from '../driver/test-kit'
import { createIdentityReader } from './identity-reader'
import { keepTranscripts } from './keep-transcripts'

afterEach(() => void vi.useRealTimers())

test('claude, which forgets what rested for a month, keeps the conversations of all sessions', async () => {
  const { folder, home } = withStandIns()
  vi.stubEnv('CLAUDE_CONFIG_DIR', '')
  const own = join(home, '.claude')
  const added = join(folder, 'accounts/a1')
  const files = {
    live: join(own, 'projects/-work/c1.jsonl'),
    moved: join(added, 'projects/-a-name-of-another-version/c2.jsonl'),
    trashed: join(own, 'projects/-gone/c3.jsonl'),
    nobodys: join(own, 'projects/-work/c4.jsonl'),
  }
  for (const file of Object.values(files)) {
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, '')
  }
  const rest = () => {
    const then = Date.now() / 1000 - 35 * 86_400
    for (const file of Object.values(files)) if (existsSync(file)) utimesSync(file, then, then)
  }
  const left = async () => {
    for (const env of [{}, { CLAUDE_CONFIG_DIR: added }]) await createIdentityReader()(env)
    return Object.entries(files).flatMap(([name, file]) => (existsSync(file) ? [name] : []))
  }
  const write = (name: string, value: object) =>
    writeFileSync(join(folder, name), JSON.stringify(value))
  write('sessions.json', {
    sessions: [
      { id: 's1', claudeSessionId: 'c1', accountDir: null },
      { id: 's2', claudeSessionId: 'c2', accountDir: added },
      { id: 's3', claudeSessionId: null },
    ],
  })
  write('trash.json', { entries: [{ record: { id: 's4', claudeSessionId: 'c3' } }] })

  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  rest()
  const stop = await keepTranscripts(folder)
  expect(await left()).toEqual(['live', 'moved', 'trashed'])

  // The application stays open for as long.
  rest()
  vi.advanceTimersByTime(25 * 3_600_000)
  const { live, moved, trashed } = files
  const isNew = (file: string) => Date.now() - statSync(file).mtimeMs < 86_400_000
  await until(() => [live, moved, trashed].every(isNew))
  expect(await left()).toEqual(['live', 'moved', 'trashed'])
  stop()
})
