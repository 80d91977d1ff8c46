import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import { openGallery } from '../../../test/window/run/for-tests'
import type { CardData } from '../../shared/session/card'

const gallery = openGallery()
const { press, calls, painted } = gallery
let page: Page

const row = (id: string) => page.locator(`[data-row][data-session-id="${id}"]`)
const list = (...cards: Partial<CardData>[]) =>
  page.evaluate(all => window.fake.push('onCards', all), cards.map(makeCard))
const focused = () => page.evaluate(() => document.activeElement?.getAttribute('data-session-id'))
const shown = () => page.locator('.side [aria-current]').getAttribute('data-session-id')

/** On a busy machine. */
const LATE = { timeout: 20_000 }

describe('the list of sessions', () => {
  const long =
    'Read a supplier’s price list\nhowever long it is, and tell them which line is broken. '
  const asks: Partial<CardData> = { state: 'waiting_permission', awaitingPermission: true }

  async function show(...cards: Partial<CardData>[]) {
    page = await gallery.show('root/app', { theme: 'paper' })
    await list(...cards)
    await row(cards[0]?.sessionId ?? '').waitFor()
  }
  const order = () =>
    page
      .locator('[data-section], [data-row="session"]')
      .evaluateAll(all => all.map(one => one.dataset.section ?? one.dataset.sessionId))

  test('a question stays open while its session goes to another section', async () => {
    await show({ sessionId: 'a', state: 'running' }, { sessionId: 'b', state: 'running' })
    await row('b').focus()
    await press('Tab', 'Enter')
    await page.locator('[data-remove="run"]:not([aria-disabled])').waitFor()
    await list(
      { sessionId: 'a', state: 'running' },
      { sessionId: 'b', ...asks, question: 'Which?' },
    )
    expect(await order()).toEqual(['yours', 'b', 'running', 'a'])
    await press('Tab', 'Enter')
    expect(await calls('remove')).toEqual([['b']])
    // The hands are where they were, on the button that asked.
    expect(await page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe(
      'Move to trash',
    )
  })

  test('the column stays with those that wait, and goes only to a session that is opened', async () => {
    const cards = Array.from({ length: 60 }, (_, at) => ({
      sessionId: `s${at}`,
      state: 'waiting_input' as const,
      unseenTurns: at < 5 ? 1 : 0,
    }))
    await show(...cards)
    await row('s3').click()
    await page.locator('.frame.inside').waitFor()
    await list(...cards.filter(card => card.sessionId !== 's3'), { ...cards[3], unseenTurns: 0 })
    const inSight = (id: string) =>
      row(id).evaluate(one => {
        const { top, bottom } = one.getBoundingClientRect()
        return one.contains(document.elementFromPoint(60, (top + bottom) / 2))
      })
    await row('s3').locator('[data-mark="you"]').waitFor({ state: 'detached' })
    expect([await inSight('s0'), await inSight('s3')]).toEqual([true, false])
    await page.evaluate(() => window.fake.push('onOpenSession', 's59'))
    await expect.poll(() => inSight('s59')).toBe(true)
    // One that goes to the top from there doesn't take the column along.
    await list(...cards.map((card, at) => (at === 58 ? { ...card, unseenTurns: 1 } : card)))
    await row('s58').locator('[data-mark="you"]').waitFor()
    expect([await inSight('s58'), await inSight('s59')]).toEqual([false, true])
  })

  test('every row is as high as the others, whatever is written in it', async () => {
    await show(
      { sessionId: 'a', title: long.repeat(9), ...asks, question: long.repeat(9) },
      { sessionId: 'b', title: '在庫\n\nが切れた商品', ...asks, question: '  ' },
      { sessionId: 'c', title: 'مرحبا ༼ བོད ༽ Z͑ͫ̓͆a̴̢͑ͫl̶̡g̵o', state: 'running', activity: '\n' },
      { sessionId: 'd', repoPath: '/code/x/a-repository-with-a-name-that-nobody-can-remember' },
    )
    const boxes = await page
      .locator('[data-row="session"]')
      .evaluateAll(all => all.map(one => one.getBoundingClientRect().height))
    expect(new Set(boxes)).toEqual(new Set([54]))
  })

  test('the arrows belong to whatever has the hands', async () => {
    await show({ sessionId: 'a', firstRequest: 'Go on' }, { sessionId: 'b' })
    await press('ArrowDown')
    await row('a').and(page.locator(':focus[aria-current]')).waitFor()
    await press('Enter')
    await page.locator('[data-composer]').waitFor()
    await page.locator('.side [data-session-id="a"][data-opened]').waitFor()
    const stays = async (key = 'ArrowDown') => {
      await press(key)
      // By then the next session would be on the screen.
      await painted()
      expect(await shown()).toBe('a')
    }
    await page.fill('[data-composer] textarea', 'Half a thought')
    await stays()
    await press('Meta+/')
    await page.locator('[data-modal]').waitFor()
    await stays()
    await press('Escape')
    await page.locator('[data-modal]').waitFor({ state: 'detached' })
    await stays('Control+ArrowDown')
    // An empty box has no use for them, nor has a conversation without anything to scroll.
    await page.fill('[data-composer] textarea', '')
    await page.locator('.chat-pane').click({ position: { x: 5, y: 5 } })
    await press('ArrowDown')
    await page.locator('.side [data-session-id="b"][aria-current]').waitFor()
  })

  test('what is typed after a click on a session is for it, while the arrows still walk', async () => {
    const asked = { firstRequest: 'Go on' }
    await show({ sessionId: 'a', ...asked }, { sessionId: 'b', ...asked })
    const box = page.locator('[data-composer] textarea')
    const side = (id: string) => page.locator(`.side [data-session-id="${id}"]`)
    await row('a').click()
    await side('b').click()
    await side('b').and(page.locator('[data-opened]')).waitFor()
    await press('ArrowUp')
    await side('a').and(page.locator('[aria-current]')).waitFor()
    await side('a').and(page.locator('[data-opened]')).waitFor()
    // Of habit, to open it.
    await press('Enter')
    expect(await box.inputValue()).toBe('')
    // From where the arrows have left the hands, from a button, and from nowhere.
    await page.keyboard.type('Wr')
    await page.focus('[data-tab="chat"]')
    await page.keyboard.type('it')
    await page.evaluate(() => (document.activeElement as HTMLElement).blur())
    await page.keyboard.type('e')
    expect(await box.inputValue()).toBe('Write')
    await press('ArrowDown')
    await painted()
    expect(await shown()).toBe('a')
    await side('b').click()
    await side('b').and(page.locator('[data-opened]')).waitFor()
    expect(await box.inputValue()).toBe('')
  })

  test('the dialog for a new one lies over the open one, which only a start leaves', async () => {
    const a: Partial<CardData> = { sessionId: 'a', firstRequest: 'Go on' }
    await show(a)
    await page.evaluate(() => {
      const shop = { label: 'acme/shop', path: '/home/sample/code/acme/shop' }
      window.fake.answer({
        launch: { ok: true, sessionId: 'new' },
        listRepos: { entries: [shop], notice: null },
      })
    })
    await row('a').click()
    const box = page.locator('[data-composer] textarea')
    await box.focus()
    const open = async () => {
      await press('Meta+n')
      // The only one there is.
      await page.locator('[data-repo="open"]').waitFor()
    }
    await open()
    await press('Escape')
    await page.locator('[data-modal]').waitFor({ state: 'detached' })
    await box.and(page.locator(':focus')).waitFor()
    await open()
    await press('Meta+Enter')
    await page.getByRole('heading', { name: 'Sessions' }).waitFor()
    await list(a, { sessionId: 'new' })
    await row('new').and(page.locator(':focus')).waitFor()
  })

  test('a session without a conversation waits for its first word', async () => {
    await show({ sessionId: 'a', state: 'pending' }, { sessionId: 'b', firstRequest: 'Go on' })
    await row('a').click()
    await page.locator('[data-composer] textarea:focus').waitFor()
  })
})

describe('the team room', () => {
  const rows = () =>
    page.locator('[data-row="team"]').evaluateAll(all => all.map(one => one.dataset.sessionId))

  test('the arrows stay with the members, and Enter opens one', async () => {
    page = await gallery.show('rooms/manager', { theme: 'black' })
    await row('m1').focus()
    await press('ArrowUp', 'ArrowDown', 'ArrowDown')
    expect(await focused()).toBe('m3')
    await press('ArrowDown', 'ArrowDown', 'ArrowDown')
    expect(await focused()).toBe('m5')
    expect(await shown()).toBe('lead')
    const place = await row('m5').boundingBox()
    await press('Enter')
    await row('m5').and(page.locator('[aria-current]')).waitFor()
    // A pointer that has pressed it is still there.
    expect(await row('m5').boundingBox()).toEqual(place)
    expect(await shown()).toBe('lead')
    await press('Meta+[')
    await row('m5').and(page.locator(':not([aria-current])')).waitFor()
    expect(await shown()).toBe('lead')
  })

  test('teams stand as the user puts them, and open at whoever is left', async () => {
    page = await gallery.show('rooms/teams', { theme: 'paper' })
    await expect.poll(rows, LATE).toEqual(['lead', 'lead5', 'orphan', 'lead2', 'lead3'])
    // No team can be moved before the saved order has come.
    await expect.poll(() => calls('getTeamSideOrder'), LATE).toHaveLength(1)
    await painted()
    await row('lead').hover()
    await page.mouse.down()
    const to = (await row('orphan').boundingBox())!
    await page.mouse.move(to.x + 20, to.y + to.height - 5, { steps: 5 })
    await page.mouse.up()
    await expect.poll(rows, LATE).toEqual(['lead5', 'orphan', 'lead', 'lead2', 'lead3'])
    expect(await calls('setTeamSideOrder')).toEqual([
      [['docs', 'import', 'shop', 'offline', 'widgets']],
    ])
    await row('orphan').click()
    await row('orphan').and(page.locator('.side [data-opened]')).waitFor()
  })

  test('each room comes back with its session, and tells from outside that it waits', async () => {
    page = await gallery.show('rooms/manager', { theme: 'paper' })
    const dots = () =>
      page
        .locator('[data-room]:has([data-room-dot])')
        .evaluateAll(all => all.map(one => one.dataset.room))
    await row('lead').waitFor()
    expect(await dots()).toEqual(['sessions'])
    await press('Meta+1')
    await page.getByRole('heading', { name: 'Sessions' }).waitFor()
    expect(await dots()).toEqual(['team'])
    await press('Meta+2')
    await row('m1').waitFor()
    expect(await shown()).toBe('lead')
  })

  test('the manager’s board says whose move it is, and leads to what a card is about', async () => {
    page = await gallery.show('rooms/manager', { theme: 'paper' })
    const board = page.locator('[data-work-board="drawer"]')
    await page.getByRole('heading', { name: 'shop' }).waitFor()
    await press('Meta+b')
    await board.waitFor()
    const calls = (name: string) => page.evaluate(name => window.fake.callsOf(name as never), name)
    expect(await calls('workBoardOpened')).toEqual([['lead']])
    await page.click('[data-work-board="read"]')
    expect(await calls('refreshWorkBoard')).toEqual([['lead']])
    const turn = page.locator('[data-column="turn"]')
    expect(await turn.locator('.work b').allTextContents()).toHaveLength(3)
    expect(await board.locator('.work:disabled').count()).toBe(2)
    await press('Escape')
    await board.waitFor({ state: 'detached' })

    await press('Meta+b')
    await turn.getByText('You send').click()
    await board.waitFor({ state: 'detached' })
    expect(await page.locator('[data-chat-search] input').inputValue()).toBe(
      'the letter to the bank',
    )
    await press('Escape', 'Meta+b')
    await page.getByText('Receipts as PDF').click()
    await page.locator('.middle [data-session-id="m1"][aria-current]').waitFor()
    await press('Meta+b')
    expect(await board.count()).toBe(0)
  })

  test('a team is started in its room, and its manager opens as soon as it is listed', async () => {
    page = await gallery.show('rooms/no-team', { theme: 'paper' })
    await page.evaluate(() => {
      const shop = { label: 'acme/shop', path: '/home/sample/code/acme/shop' }
      window.fake.answer({
        launchTeam: { ok: true, sessionId: 'boss' },
        listRepos: { entries: [shop], notice: null },
      })
    })
    await page.click('[data-team-new]')
    await page.locator('[data-repo="open"]').waitFor()
    await press('Meta+Enter')
    await page.locator('[data-modal]').waitFor({ state: 'detached' })
    expect(await calls('launchTeam')).toEqual([['/home/sample/code/acme/shop', {}]])
    await list({ sessionId: 'boss', groupId: 'g', groupName: 'New team', teamRole: 'manager' })
    await page.locator('.side [aria-current]').waitFor()
    expect(await shown()).toBe('boss')
  })
})

test('a list stays where it was when “New session” is closed again', async () => {
  page = await gallery.show('root/app', { theme: 'paper', height: 500 })
  const cards = Array.from({ length: 30 }, (_, i) => makeCard({ sessionId: `s${i}` }))
  await page.evaluate(all => window.fake.push('onCards', all), cards)
  const last = page.locator('[data-row]').last()
  await last.scrollIntoViewIfNeeded()
  const before = await last.boundingBox()
  const start = await page.getByRole('button', { name: 'New session' }).boundingBox()
  await page.mouse.click(start!.x + 9, start!.y + 9)
  await page.locator('[data-modal=repo-picker]').waitFor()
  await press('Escape')
  await page.locator('[data-modal=repo-picker]').waitFor({ state: 'detached' })
  expect(await last.boundingBox()).toEqual(before)
})
