import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { keepFormer } from './former-build.mjs'

test('a running application finds its files after the next build, and not for ever', () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-build-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const build = (name: string) => {
    const made = join(folder, name)
    mkdirSync(join(made, 'assets'), { recursive: true })
    writeFileSync(join(made, 'index.js'), name)
    writeFileSync(join(made, 'assets', `terminal-${name}.js`), name)
    return made
  }
  const [one, two, three] = [build('one'), build('two'), build('three')]
  keepFormer(join(folder, 'none'), one)
  keepFormer(one, two)
  expect(readdirSync(join(two, 'assets'))).toEqual(['terminal-one.js', 'terminal-two.js'])
  expect(readFileSync(join(two, 'index.js'), 'utf8')).toBe('two')
  keepFormer(two, three)
  expect(readdirSync(join(three, 'assets'))).toEqual(['terminal-three.js', 'terminal-two.js'])
})
