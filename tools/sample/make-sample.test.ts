import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { makeSample } from './make-sample.mjs'

test('a sample is a clone that can be worked on and pushed; a second one replaces only a sample', () => {
  const root = mkdtempSync(join(tmpdir(), 'sample-'))
  try {
    makeSample(root)
    const env = { ...process.env, ...makeSample(root) }
    const clone = join(env.HOME, 'code', 'teahouse')
    const run = (program: string, ...args: string[]) =>
      execFileSync(program, args, { cwd: clone, env, encoding: 'utf8' }).trim()
    expect(run('git', 'remote', 'get-url', 'origin')).toMatch(
      /^file:\/\/.*\/sample\/teahouse\.git$/,
    )
    run('git', 'switch', '-qc', 'quorl/tea')
    run('git', 'commit', '-q', '--allow-empty', '-m', 'Tea')
    run('git', 'push', '-q', 'origin', 'HEAD')
    expect(run('gh', 'pr', 'create', '--title', 'Tea', '--body', '')).toBe(
      'https://github.com/sample/teahouse/pull/3',
    )
    expect(run('node', '--test', '--test-reporter=tap')).toContain('# fail 0')

    const other = join(root, 'other')
    mkdirSync(other)
    writeFileSync(join(other, 'thesis.txt'), 'years of work')
    expect(() => makeSample(other)).toThrow('something else')
  } finally {
    rmSync(root, { recursive: true, force: true })
  }
})
