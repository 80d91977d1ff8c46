import { expect, test } from 'vitest'
import { setLocale } from '../../shared/i18n'
import { sheetRows } from './sheet-rows'

const APP = 'cheatsheet newSession back submit'
const NOTES = 'note:Tab note:⇧Tab note:Esc note:⏎'

test('the sheet lists what works on the screen behind it, and nothing twice', () => {
  const keys = (...asked: Parameters<typeof sheetRows>) =>
    sheetRows(...asked)
      .map(row => row.key)
      .join(' ')
  expect(keys('overview')).toBe(`${APP} openRow moveCursor openCursor moveFilter note:Esc`)
  expect(keys('focus')).toBe(
    `${APP} tab:chat tab:analysis tab:changes tab:parallel tab:terminal moveStation interrupt focusComposer remove findInChat pickOption ${NOTES}`,
  )
  expect(keys('rooms')).toBe(`${APP} room:1 room:2 moveRow openPickedRow note:Esc`)
  expect(keys('rooms', ['switchRoom'])).toBe(`${APP} moveRow openPickedRow note:Esc`)
  expect(keys('inside')).toBe(
    `${APP} moveStation interrupt focusComposer remove findInChat workBoard room:1 room:2 moveRow stepTab pickOption ${NOTES}`,
  )
})

test('it speaks the language in force, whenever that was chosen', () => {
  const label = () => sheetRows('focus').find(row => row.key === 'tab:chat')
  setLocale('en')
  expect(label()).toEqual({ key: 'tab:chat', hint: '⌘1', label: 'Go to Chat' })
  setLocale('ja')
  expect(label()?.label).toBe('会話タブへ')
})
