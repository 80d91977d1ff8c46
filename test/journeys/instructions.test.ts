import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect } from 'vitest'
import { write } from '../../src/main/git/test-repo'
import { repoKeyFromOrigin } from '../../src/shared/git/origin-key'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

journey('instructions of a former version are tidied up once, while sessions start', async kit => {
  const { repo, origin } = kit.clone()
  const key = repoKeyFromOrigin(pathToFileURL(origin).href) ?? ''
  const state = join(kit.standIns.home, '.vantrel')
  const go = join(kit.standIns.folder, 'go')
  kit.standIns.claude({
    sideRuns: [{ if: { text: 'Your job is to tidy up the instructions' }, steps: [{ until: go }] }],
  })
  write(state, {
    'repo-rules.json': JSON.stringify({ repos: { [key]: 'Be brief.\n\nAsk before a release.' } }),
    [`repo-instructions/${key}/CLAUDE.md`]: 'Be brief.\n\nTest first.\n',
    [`repo-instructions/${key}/premise.md`]: 'A tool for one.\n',
  })

  const open = async () => {
    const app = await kit.start()
    return { app, ...sessionsOn(await kit.attach(app)) }
  }
  const told = () =>
    kit.standIns
      .recorded('claude', 'stdin')
      .filter(({ line }) => line.includes('Your job is to tidy up the instructions')).length

  const first = await open()
  await first.launch(repo)
  const before = await first.quorl.repoInstructions(repo)
  expect(before).toMatchObject({
    claudeMd: 'Be brief.\n\nTest first.\n\nBe brief.\n\nAsk before a release.',
    rules: [{ name: 'premise', body: 'A tool for one.' }],
  })
  await until(told)
  expect(await first.app.quit()).toBe(0)

  writeFileSync(go, '')
  const { app, quorl } = await open()
  const messages = async () =>
    (await quorl.repoInstructionsHistory(repo)).map(({ message }) => message)
  const history = [
    'Tidied up automatically during the migration',
    'Moved the product premise into the premise rule',
    'Started keeping history',
  ]
  await until(async () => (await messages()).length === history.length)
  expect(await messages()).toEqual(history)
  expect(await quorl.repoInstructions(repo)).toEqual({
    ...before,
    claudeMd: 'Be brief.\n\nTest first.\n\nAsk before a release.',
  })
  expect(await app.quit()).toBe(0)

  const last = await open()
  await last.launch(repo)
  expect(await last.quorl.repoInstructionsHistory(repo)).toHaveLength(history.length)
  expect(told()).toBe(2)
  expect(last.app.log()).not.toContain('WARN')
  expect(await last.app.quit()).toBe(0)
})
