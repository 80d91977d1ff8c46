import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../../test/window/run/for-tests'

const gallery = openGallery()
const { calls, change, press } = gallery
let page: Page

async function show(scene: string) {
  page = await gallery.show(`terminal/${scene}`)
  await page.waitForSelector('.xterm-rows', { state: 'attached' })
}
const screen = () => page.locator('.xterm-rows').innerText()
const print = (text: string, reset = false, id = 'shown') =>
  page.evaluate(
    ([session, chunk, anew]) => window.fake.push('onTerminalData', session, chunk, anew),
    [id, text, reset] as const,
  )
const typed = async () => (await calls('writeTerminal')).map(([, text]) => text).join('')
const inShell = () => page.evaluate(() => !!document.activeElement?.closest('.xterm'))

test('the screen is the kept output and what comes after it, each once', async () => {
  await show('absent')
  await page.evaluate(() =>
    window.fake.answer({ openTerminal: { state: 'running', notice: null } }),
  )
  await page.click('[data-terminal="restart"]')
  await print('early ')
  await print('another session’s ', true, 'other')
  await print('early and kept ', true)
  await print('live')
  await expect.poll(screen).toContain('early and kept live')
  expect(await screen()).not.toContain('early early')
  await print('', true)
  await print('anew')
  await expect.poll(screen).toMatch(/^anew/)
})

test('a replay types nothing by itself, and the next key is the shell’s', async () => {
  await show('running')
  // Who are you, and where is the cursor? A program that is gone has asked.
  const questions = '\u001b[c\u001b[6n\u001b]10;?\u0007'
  await print(`${questions}${'line\r\n'.repeat(20_000)}${questions}end of it`, true)
  await expect.poll(screen).toContain('end of it')
  await press('l', 's', 'Enter')
  expect(await typed()).toBe('ls\r')
  // A program that runs gets its answer.
  await print('\u001b[6n')
  await expect.poll(async () => (await typed()).slice(3)).toMatch(/^.\[\d+;\d+R$/)
})

test('the shell hears of a new size only when it has other columns or rows', async () => {
  await show('running')
  await page.setViewportSize({ width: 1281, height: 841 })
  await gallery.painted()
  expect(await calls('resizeTerminal')).toEqual([])
  await page.setViewportSize({ width: 1281, height: 700 })
  await expect.poll(() => calls('resizeTerminal')).toHaveLength(1)
  const [opened] = await calls('openTerminal')
  const [[id, cols, rows] = []] = await calls('resizeTerminal')
  expect([id, cols]).toEqual(['shown', opened?.[1].cols])
  expect(rows).toBeLessThan(opened?.[1].rows ?? 0)
})

test('whatever keeps the shell away, it can be opened again', async () => {
  await show('absent')
  const notice = page.locator('[data-terminal="notice"]')
  const button = page.locator('[data-terminal="restart"]')
  const place = page.locator('[data-terminal="screen"]')
  await notice.getByText('until the worktree is ready').waitFor()
  expect(await place.isVisible()).toBe(false)

  await page.evaluate(() => window.fake.answer({ openTerminal: () => Promise.reject(new Error()) }))
  await button.click()
  await notice.getByText('Could not open the terminal').waitFor()
  await page.evaluate(() =>
    window.fake.answer({ openTerminal: { state: 'running', notice: null } }),
  )
  await button.click()
  await notice.waitFor({ state: 'detached' })
  expect(await place.isVisible()).toBe(true)
  expect(await inShell()).toBe(true)

  await page.evaluate(() => window.fake.push('onTerminalExit', 'other', 'Not this one'))
  await page.evaluate(() =>
    window.fake.push('onTerminalExit', 'shown', 'The shell exited (exit 0)'),
  )
  await notice.getByText('exit 0').waitFor()
  expect(await place.isVisible()).toBe(true)
  await button.click()
  const asked = (await calls('openTerminal')).map(([, { force }]) => force)
  expect(asked).toEqual([undefined, true, true, true])
})

test('a half-written note doesn’t go on in the shell when the session has started', async () => {
  await show('running')
  expect(await inShell()).toBe(true)
  await page.click('[data-pending="switch"]')
  await change({ state: 'starting' })
  const box = page.locator('[data-composer] textarea')
  await box.fill('rm ')
  await change({ state: 'waiting_input' })
  await expect.poll(() => calls('openTerminal')).toHaveLength(3)
  await page.keyboard.type('the old files')
  expect(await box.inputValue()).toBe('rm the old files')
  expect(await typed()).toBe('')

  // With nobody's hands in the way it is ready to be typed into.
  await change({ state: 'starting' })
  await box.blur()
  await change({ state: 'waiting_input' })
  await expect.poll(inShell).toBe(true)
})

test('another session that a notification opens gets no shell', async () => {
  await show('running')
  await page.evaluate(() => window.fake.push('onOpenSession', 'other'))
  await page.locator('[data-pane="chat"]').waitFor()
  expect((await calls('openTerminal')).map(([id]) => id)).toEqual(['shown'])
})

test('the window keeps its keys and its links', async () => {
  await show('running')
  await print('\u001b]8;;https://example.com/log\u0007the log\u001b]8;;\u0007', true)
  await page.getByText('the log').click({ force: true })
  await expect
    .poll(() => calls('openLink'))
    .toEqual([['https://example.com/log', expect.any(String)]])
  // On a Mac, ⌘⌫ means the line in which it is pressed.
  await press('Control+c', 'Meta+Backspace', 'Meta+e')
  await page.locator('[data-composer] textarea:focus').waitFor()
  expect(await page.locator('[data-modal]').count()).toBe(0)
  expect(await typed()).toBe('\u0003')
})

test('an open terminal takes the colours of a new theme in the new layout only', async () => {
  await show('running')
  const ground = () =>
    page.locator('[data-terminal="screen"]').evaluate(place => place.style.background)
  const before = await ground()
  const paint = (theme: string, ui?: string) =>
    page.evaluate(
      look => Object.assign(document.documentElement.dataset, look),
      ui ? { theme, ui } : { theme },
    )
  await paint('classic')
  await gallery.painted()
  expect(await ground()).toBe(before)
  await paint('paper', 'next')
  await expect.poll(ground).toBe('rgb(255, 255, 255)')
})

test('in every theme all colours but black can be read', () => {
  const css = readFileSync(new URL('../../styles/ansi.css', import.meta.url), 'utf8')
  const themes = css.split('}').slice(0, 4)
  const short = themes.flatMap(theme => {
    const colours = [...theme.matchAll(/--ansi-([\w-]+): (#\w{6})/g)].map(
      ([, name, value]) => [name!, lightness(value!)] as const,
    )
    expect(colours).toHaveLength(21)
    const ground = colours[0]![1]
    return colours
      .filter(([name]) => !/background|accent|^black/.test(name))
      .filter(([, colour]) => {
        const [dark, light] = [ground, colour].sort((a, b) => a - b)
        return (light! + 0.05) / (dark! + 0.05) < 4.5
      })
  })
  expect(short).toEqual([])
})

/** As the guidelines for readable text compute it. */
function lightness(hex: string): number {
  const [r, g, b] = [1, 3, 5].map(at => {
    const value = Number.parseInt(hex.slice(at, at + 2), 16) / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * r! + 0.7152 * g! + 0.0722 * b!
}
