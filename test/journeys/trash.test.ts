import { join } from 'node:path'
import { expect } from 'vitest'
import { git } from '../../src/main/git/test-repo'
import { en } from '../../src/shared/i18n/en'
import { isTrashBundle } from '../../src/shared/trash'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

journey('a session is thrown away, read and restored, and works on where it was', async kit => {
  const { repo } = kit.clone()
  const page = await kit.attach(await kit.start())
  const { quorl, launch, tell, eventsOf } = sessionsOn(page)
  const row = page.locator('[data-trash-row]')
  const id = await launch(repo)
  await tell(id, 'Write about tea')

  await page.getByRole('button', { name: en.overview.removeSession }).click()
  await page.click('[data-remove="run"]')
  const branch = await until(async () => {
    const [item] = (await quorl.listTrash()).items
    return item && !isTrashBundle(item) ? item.branch : null
  })
  await page.click('[data-trash="open"]')
  await row.getByText('Last reply').waitFor()
  await kit.shot(page, 'list')

  // The branch is in use: git wouldn't check it out a second time.
  const elsewhere = join(kit.standIns.folder, 'elsewhere')
  git(repo, 'worktree', 'add', '--quiet', elsewhere, branch)
  await row.getByText(en.trash.restore).click()
  await row.locator('[data-trash-failure]').getByText(elsewhere).waitFor()
  await kit.shot(page, 'refused')
  git(repo, 'worktree', 'remove', elsewhere)

  await row.locator('[data-trash-open]').click()
  await page
    .locator('[data-trash="conversation"] .instruction-text')
    .getByText('Write about tea')
    .waitFor()
  await kit.shot(page, 'conversation')
  await page.getByText(en.trash.restore).click()
  await page.getByText(en.trash.empty).waitFor()
  await page.keyboard.press('Escape')
  await page.locator(`[data-session-id="${id}"]`).waitFor()
  await quorl.resume(id)
  await tell(id, 'Write about milk')
  const asked = (await eventsOf(id)).flatMap(event =>
    event.kind === 'user_echo' ? event.text : [],
  )
  expect(asked).toEqual(['Write about tea', 'Write about milk'])
  expect(git(repo, 'log', '--format=%s', `origin/main..${branch}`).split('\n')).toHaveLength(2)
})

journey('a group of twelve is looked through in the trash, and deleted for good', async kit => {
  const { repo } = kit.clone()
  const page = await kit.attach(await kit.start())
  const { quorl, launch, tell } = sessionsOn(page)
  const worked = await launch(repo)
  await tell(worked, 'Write about tea')
  const held = await Promise.all(
    Array.from({ length: 11 }, async (_, at) => {
      const made = await quorl.launch(repo, { title: `Later ${at}`, pending: true })
      return made.ok ? made.sessionId : ''
    }),
  )
  const group = await quorl.createGroup('Tea', [worked, ...held])
  if (!group.ok) throw new Error(group.reason)
  const [card] = await quorl.listSessions()
  await quorl.trashGroup(card?.groupId ?? '')
  await until(async () => (await quorl.listSessions()).length === 0)

  await page.click('[data-trash="open"]')
  const members = page.locator('[data-trash-members] [data-trash-row]')
  await members.first().waitFor()
  expect(await members.count()).toBe(10)
  await page.getByText(en.trash.bundle.more(2)).click()
  expect(await members.count()).toBe(12)
  await kit.shot(page, 'group')
  await page.locator(`[data-trash-row="${worked}"] [data-trash-open]`).click()
  await page
    .locator('[data-trash="conversation"] .instruction-text')
    .getByText('Write about tea')
    .waitFor()
  await page.click('[data-trash="back"]')

  await page.click('[data-trash-bundle] [data-trash-purge]')
  await page.locator('[data-modal]').getByText(en.trash.confirmEmpty.message(12)).waitFor()
  await page.locator('[data-modal]').getByText(en.trash.bundle.confirmPurge.run).click()
  await page.getByText(en.trash.empty).waitFor()
  expect(git(repo, 'branch', '--format=%(refname:short)')).toBe('main')
})
