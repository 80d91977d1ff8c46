import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { userOnlySkills } from './user-only-skills'

test('a skill that only a person may call is known by the head of its file', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-skills-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const write = (path: string, text: string) => {
    const file = join(folder, path, 'SKILL.md')
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, text)
  }
  const only = 'disable-model-invocation: true'
  write('user/skills/ask', `---\ndescription: Asks\n${only}\n---\nAsk.`)
  write('user/skills/free', `---\nname: free\n---\n${only}`)
  write('repo/.claude/skills/folder', `---\r\nname: "named"\r\n${only} # by hand\r\n---\r\n`)
  const found = await userOnlySkills(join(folder, 'user'), join(folder, 'repo'))
  expect([...found].sort()).toEqual(['ask', 'named'])
  expect((await userOnlySkills('/nowhere', '/nowhere')).size).toBe(0)

  write('hostile/.claude/skills/slow', `---\nname: a${' '.repeat(100_000)}b\n${only}\n---\n`)
  const before = process.cpuUsage()
  expect((await userOnlySkills('/nowhere', join(folder, 'hostile'))).size).toBe(1)
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000)
})
