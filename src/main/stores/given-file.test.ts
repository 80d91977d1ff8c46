import { execFile, execFileSync } from 'node:child_process'
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { build } from 'vite'
import { expect, onTestFinished, test } from 'vitest'

const LIMIT_MS = 20_000

test('a repository that brings links to devices holds nothing up', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-given-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const at = (path: string) => {
    const place = join(folder, 'tree', path)
    mkdirSync(dirname(place), { recursive: true })
    return place
  }
  const onlyUser = '---\ndisable-model-invocation: true\n---\n'
  writeFileSync(join(folder, 'secret'), onlyUser)
  // As many as the application can read at once.
  for (let second = 10; second < 14; second++) {
    symlinkSync('/dev/ptmx', at(`.vantrel/20260105T1000${second}000.html`))
  }
  writeFileSync(at('.vantrel/20260105T100000000.html'), '<h1>Tea</h1>')
  symlinkSync('/dev/zero', at('.claude/skills/endless/SKILL.md'))
  symlinkSync(join(folder, 'secret'), at('.claude/skills/elsewhere/SKILL.md'))
  writeFileSync(at('.claude/skills/own/SKILL.md'), onlyUser)
  symlinkSync('own', at('.claude/skills/linked'))
  execFileSync('mkfifo', [at('.vantrel/shots/reason.md')])
  symlinkSync('/dev/zero', at('.vantrel/shots/after-endless.png'))
  writeFileSync(at('.vantrel/shots/after-huge.png'), '')
  truncateSync(at('.vantrel/shots/after-huge.png'), 700_000_000)
  writeFileSync(at('.vantrel/shots/after-cart.png'), 'png')
  // Where the application had put its own copy of the instructions.
  execFileSync('mkfifo', [join(folder, 'CLAUDE.md')])

  await build({
    configFile: false,
    logLevel: 'silent',
    build: { ssr: 'src/main/stores/test-given-run.ts', outDir: join(folder, 'run') },
  })
  const program = join(folder, 'run', 'test-given-run.js')
  // A process of its own: one that waits for a device can't even end itself.
  const { stdout } = await promisify(execFile)(process.execPath, [program, join(folder, 'tree')], {
    timeout: LIMIT_MS,
    killSignal: 'SIGKILL',
  })
  expect(JSON.parse(stdout)).toEqual({
    pages: 1,
    skills: ['linked', 'own'],
    pairs: [{ name: 'cart', before: null, after: 'after-cart.png' }],
    reason: null,
  })
  expect(readFileSync(join(folder, 'CLAUDE.md'), 'utf8')).toBe('Be brief.\n')
})
