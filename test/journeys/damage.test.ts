import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { setLocale, t } from '../../src/shared/i18n'
import { callsOf, journey } from './kit'
import { sessionsOn } from './sessions-on'

const read = (dir: string, file: string) => readFileSync(join(dir, file), 'utf8')

/** Cuts the end off, as a full disk or a power cut does. */
function damage(dir: string, file: string): string {
  const half = read(dir, file).slice(0, -10)
  writeFileSync(join(dir, file), half)
  return half
}

journey('damaged files cost what was in them, and nothing else', async kit => {
  setLocale('en')
  const { repo } = kit.clone()
  kit.standIns.github({ accounts: [{ user: 'worker', token: 'w', active: true }] })
  const first = await kit.start()
  const { stateDir } = first
  const { quorl, launch, tell } = sessionsOn(await kit.attach(first))
  const ids = [await launch(repo), await launch(repo)] as const
  await tell(ids[0], 'Is it tea time?')
  await quorl.createGroup('Both', [...ids])
  await quorl.remove(await launch(repo))
  const added = await quorl.addAccount({ kind: 'login' })
  if (!added.ok) throw new Error(added.reason)
  const saved = [
    await quorl.setRepoAccount(repo, added.id),
    await quorl.setRepoGithub(repo, 'worker'),
    await quorl.saveRepoSetup(repo, { commands: ['true'], files: [] }),
    await quorl.setMergeBy(repo, 'host'),
    await quorl.setTeamMaxMembers(repo, 5),
  ]
  expect(saved).toEqual(saved.map(() => ({ ok: true })))
  await quorl.setTheme('classic')
  await first.quit()

  // The figures of usage are asked for again.
  const ledgers = readdirSync(stateDir).filter(name => /^(?!config|usage).*\.json$/.test(name))
  expect(ledgers.length).toBeGreaterThan(8)
  const before = Object.fromEntries(ledgers.map(file => [file, read(stateDir, file)]))

  // The list of sessions is what everything else is tidied by.
  const halfList = damage(stateDir, 'sessions.json')
  const second = await kit.start()
  const page = await kit.attach(second)
  expect(await callsOf(page).listSessions()).toEqual([])
  await page.locator('[data-toast]', { hasText: t.session.listIncomplete }).waitFor()
  // The notice goes, and the list still says why it is empty.
  await page.locator('[data-toast]').waitFor({ state: 'detached' })
  await page.locator('[data-list-gap]', { hasText: t.session.listIncomplete }).waitFor()
  expect(await page.getByText(t.overview.empty).count()).toBe(0)
  await kit.shot(page, 'list')
  await second.quit()
  expect(read(stateDir, 'sessions.json.corrupt')).toBe(halfList)
  for (const file of ledgers.filter(name => name !== 'sessions.json')) {
    expect([file, read(stateDir, file)]).toEqual([file, before[file]])
  }

  // The user mends it, and everything else breaks.
  writeFileSync(join(stateDir, 'sessions.json'), before['sessions.json'] ?? '')
  rmSync(join(stateDir, 'sessions.json.corrupt'))
  const log = join('sessions', ids[0], 'events.jsonl')
  const others = [...ledgers.filter(name => name !== 'sessions.json'), 'config.json']
  const halves = Object.fromEntries(others.map(file => [file, damage(stateDir, file)]))
  damage(stateDir, log)
  // A file where a folder belongs, and the other way round.
  rmSync(join(stateDir, 'repo-instructions'), { recursive: true, force: true })
  writeFileSync(join(stateDir, 'repo-instructions'), '')
  mkdirSync(join(stateDir, 'repo-rules.json'))
  const third = await kit.start()
  const next = sessionsOn(await kit.attach(third))
  const cards = await next.quorl.listSessions()
  expect(cards.map(({ sessionId }) => sessionId).sort()).toEqual([...ids].sort())
  expect((await next.eventsOf(ids[0])).map(({ kind }) => kind)).toContain('assistant_text')
  await next.quorl.setTheme('classic')
  // Under which GitHub account it works is never guessed.
  await next.quorl.setRepoGithub(repo, 'worker')
  await next.quorl.resume(ids[0])
  await next.tell(ids[0], 'And now?')
  await third.quit()
  // What the user writes by hand stays for them to mend.
  expect(read(stateDir, 'config.json')).toBe(halves['config.json'])
  for (const file of others.filter(name => name !== 'config.json')) {
    expect([file, read(stateDir, `${file}.corrupt`)]).toEqual([file, halves[file]])
  }
})
