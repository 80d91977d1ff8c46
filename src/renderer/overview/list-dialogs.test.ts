import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import { openGallery } from '../../../test/window/run/for-tests'
import { inputMethod } from '../../../test/window/run/input-method'
import type { CardData } from '../../shared/session/card'

const gallery = openGallery()
const { press, calls, hold, settle, painted } = gallery
let page: Page

beforeEach(async () => {
  page = await gallery.show('dialogs/list')
  await page.locator('.card').first().waitFor()
})

const pushCards = (...cards: Partial<CardData>[]) =>
  page.evaluate(cards => window.fake.push('onCards', cards), cards.map(makeCard))
const button = (name: string) => page.getByRole('button', { name, exact: true })
const dialog = (name: string) => page.locator(`[data-modal=${name}]`)
const closed = (name: string) => dialog(name).waitFor({ state: 'detached' })
const textsOf = (selector: string) => page.locator(selector).allTextContents()

test('two sessions put together become a group once it has a name', async () => {
  await pushCards({ sessionId: 'a', title: 'Cart' }, { sessionId: 'b', title: 'Payment' })
  await page.evaluate(() => {
    window.fake.answer({ createGroup: { ok: false, reason: 'It is already in a group' } })
  })
  await page.dragAndDrop('[data-session-id=a]', '[data-session-id=b]')
  await dialog('group-name').waitFor()
  await press('Space', 'Enter')
  expect(await button('Group').isDisabled()).toBe(true)

  const { compose, finish } = await inputMethod(page)
  await compose('かいけい')
  await press('Enter')
  await finish('会計')
  expect(await calls('createGroup')).toEqual([])
  await press('Enter')
  await page.locator('[data-modal] [data-group-error]').waitFor()

  // The hands are still on the name.
  await page.evaluate(() => window.fake.answer({ createGroup: { ok: true } }))
  await press('End')
  await page.keyboard.type('2 ')
  await press('Enter')
  await closed('group-name')
  expect(await calls('createGroup')).toEqual([
    ['会計', ['a', 'b']],
    ['会計2', ['a', 'b']],
  ])
})

test('a group is renamed from its head, by typing over the old name', async () => {
  await page.click('.folder')
  await page.evaluate(() => window.fake.answer({ renameGroup: { ok: true } }))
  await page.click('.folder-rename')
  await page.keyboard.type('Paying')
  await press('Enter')
  await closed('group-name')
  expect(await calls('renameGroup')).toEqual([['g', 'Paying']])
})

test('before a session goes, its pull request and what nobody can count are told, and what git ignores is named', async () => {
  await pushCards({
    sessionId: 'a',
    state: 'running',
    autopilot: { issue: 18, phase: 'working', pr: 19 },
  })
  const names = ['.env', 'dev.db', 'a.pem', 'b.pem', 'c.pem', 'd.pem', 'logs/']
  await page.evaluate(
    ignoredFiles =>
      window.fake.answer({ uncommittedFiles: null, ignoredFiles, innerRepos: ['part'] }),
    names,
  )
  await page.click('.card-remove')
  await page.locator('[data-unkept]').first().waitFor()
  expect(await textsOf('.tone-waiting')).toEqual([
    'Autopilot stops, and PR #19 stays open',
    'Not all uncommitted changes could be counted. None of them will come back when restored',
    'Folders with a repository of their own will come back empty: part',
    'Files that git ignores will not come back: .env, dev.db, a.pem, b.pem, c.pem and 2 more',
  ])
  await page.getByText('This session is still working, and will stop').waitFor()
  // And writes on.
  await page.evaluate(() => window.fake.answer({ uncommittedFiles: 5 }))
  await page.getByText('5 files with uncommitted changes').waitFor()
  expect(await calls('ignoredFiles')).toHaveLength(1)
  // Nobody looks at it while Autopilot pauses: the person may have merged it.
  await pushCards({ sessionId: 'a', autopilot: { issue: 18, phase: 'paused', pr: 19 } })
  await page.getByText('and PR #19 stays open').waitFor({ state: 'detached' })
})

test('the button waits for what the person has to know first, and for nothing else', async () => {
  await pushCards({ sessionId: 'a' })
  await page.evaluate(() => window.fake.answer({ ignoredFiles: () => new Promise(() => {}) }))
  await hold('uncommittedFiles')
  const run = page.locator('[data-remove=run]')
  await page.click('.card-remove')
  expect(await run.isDisabled()).toBe(true)
  await settle(2)
  await page.locator('[data-unkept=uncommitted]').waitFor()
  expect(await run.isDisabled()).toBe(false)
  await press('Escape')
  // A slow disk.
  await page.click('.card-remove')
  await page.getByText('Checking').waitFor()
  expect(await run.isDisabled()).toBe(true)
  await expect.poll(() => run.isDisabled(), { timeout: 10_000 }).toBe(false)
})

test('before a group goes to the trash its losses are counted, for this very question', async () => {
  const group = { groupId: 'g', groupName: 'Checkout' }
  await pushCards(
    { ...group, sessionId: 'a' },
    { ...group, sessionId: 'b', state: 'running' },
    { ...group, sessionId: 'c', state: 'starting' },
    { ...group, sessionId: 'd', removing: true },
  )
  await page.click('.folder')
  await hold('uncommittedFiles')
  await page.evaluate(() => {
    window.fake.answer({ trashGroup: { ok: false, reason: 'Group not found' } })
  })
  await page.click('[data-group=trash]')
  await press('Escape')
  await page.click('[data-group=trash]')
  expect(await calls('uncommittedFiles')).toEqual([['a'], ['b'], ['a'], ['b']])
  await settle(50)
  await settle(50)
  await painted()
  expect(await page.locator('[data-unkept]').count()).toBe(0)
  await settle(1)
  await settle(2)
  await page.locator('[data-unkept=uncommitted]').waitFor()
  expect(await textsOf('p[data-group-trash], p[data-unkept]')).toEqual([
    expect.stringContaining('2 sessions will move'),
    expect.stringContaining('1 running session will stop'),
    expect.stringContaining('3 files with uncommitted changes'),
  ])
  // Enter alone answers with No.
  await press('Enter')
  expect(await calls('trashGroup')).toEqual([])
  await page.click('[data-group=trash]')
  await page.click('[data-group-trash=run]')
  await page.locator('[data-toast=error]', { hasText: 'Group not found' }).waitFor()
  expect(await dialog('group-trash').count()).toBe(0)
})

test('the reset of a limit is named where all of them wait for one', async () => {
  const resetsAt = Date.now() + 3_600_000
  const limited = (sessionId: string) =>
    ({ sessionId, stopReason: { kind: 'rate_limit', resetsAt } }) as const
  const notice = page.locator('[data-stopped]')
  await pushCards(limited('a'), limited('b'))
  await expect.poll(() => notice.textContent()).toMatch(/^2 sessions stopped .* resets at /)
  await pushCards(limited('a'), { sessionId: 'b', stopReason: { kind: 'exited' } })
  await expect.poll(() => notice.textContent()).toBe('2 sessions stopped')
})

test('resuming goes on with those that were not reached, whatever the list says by then', async () => {
  const stopped = (sessionId: string, card: Partial<CardData> = {}) =>
    ({ sessionId, stopReason: { kind: 'exited' }, title: sessionId, ...card }) as const
  await pushCards(stopped('a'), stopped('b'), stopped('c', { title: null }))
  await page.evaluate(() => {
    window.fake.answer({
      resumeStopped: (_text, ids) => ({
        sent: [],
        failed: ids.length > 1 ? [{ id: 'c', reason: 'Being deleted' }] : [],
      }),
    })
  })
  await button('Resume all').click()
  expect(await textsOf('[data-resume-target] > .clip')).toEqual(['a', 'b', 'acme/shop'])
  await page.keyboard.type('Go on')
  await press('Enter')
  await page.keyboard.type('please')
  await pushCards({ sessionId: 'a', state: 'running' })
  await press('Control+Enter')
  await page.locator('[data-resume-error]', { hasText: '(Being deleted)' }).waitFor()
  expect(await textsOf('[data-resume-target] > .clip')).toEqual(['acme/shop'])
  await button('Resume 1').waitFor()
  await press('Meta+Enter')
  await closed('resume-stopped')
  expect(await calls('resumeStopped')).toEqual([
    ['Go on\nplease', ['a', 'b', 'c']],
    ['Go on\nplease', ['c']],
  ])
})

test('held instructions are read in full before they run', async () => {
  const box = { sessionId: 'a', state: 'pending', pendingCount: 1 } as const
  await pushCards(box)
  await page.evaluate(() => {
    const note = { id: '1', createdAt: '2026-12-30T09:00:00.000Z' }
    let asked = 0
    window.fake.answer({
      getPending() {
        if (asked++ === 0) throw new Error('No such file')
        return [
          { ...note, text: 'Copy the files' },
          { ...note, id: '2', text: 'Tell me' },
        ]
      },
      runPending: { ok: false, reason: '' },
    })
  })
  await page.click('[data-pending=run]')
  await page.getByText('Could not read the held instructions: No such file').waitFor()
  await page.click('[data-pending=run]')
  expect(await textsOf('[data-pending=preview]')).toEqual(['1. Copy the files\n\n2. Tell me'])
  expect(await page.locator('[data-pending=error]').count()).toBe(0)

  // The card goes on living behind the dialog.
  await pushCards({ ...box, state: 'running' })
  await page.getByText('Wait until the turn finishes').waitFor()
  expect(await button('Run').last().isDisabled()).toBe(true)
  await pushCards(box)
  await page.click('[data-pending=confirm]')
  await page.getByText('Could not run').waitFor()
  await page.evaluate(() => window.fake.answer({ runPending: { ok: true } }))
  await press('Enter')
  await closed('run-pending')
  expect(await calls('runPending')).toEqual([['a'], ['a']])
})

test('a question about a session that has gone doesn’t come back with it', async () => {
  const box = { sessionId: 'a', state: 'pending', pendingCount: 1 } as const
  await pushCards(box, { sessionId: 'b' })
  await page.click('[data-pending=run]')
  await dialog('run-pending').waitFor()
  await pushCards({ sessionId: 'b' })
  await closed('run-pending')
  expect(await page.evaluate(() => document.activeElement?.matches('[data-session-id=b]'))).toBe(
    true,
  )
  await pushCards(box, { sessionId: 'b' })
  await page.locator('[data-pending=run]').waitFor()
  expect(await dialog('run-pending').count()).toBe(0)
})
