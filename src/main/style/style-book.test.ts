import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { setLocale, t } from '../../shared/i18n'
import { StyleBook } from './style-book'

setLocale('en')

test('the note is what its file says at that moment, and the first one without a file', async () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'style-')), 'state')
  const path = join(folder, 'reply-style.md')
  const book = new StyleBook(folder)
  const { command } = t.style
  const first = { ok: true, text: `${command.shown(path, false)}\n\n${t.style.initial}` }
  expect(await book.command('', '')).toEqual(first)
  expect(await book.command('edit', 'x')).toEqual({ ok: false, text: command.unknownSub('edit') })

  expect(await book.command('set', '  Be kind  ')).toEqual({
    ok: true,
    text: command.written(path),
  })
  expect(readFileSync(path, 'utf8')).toBe('Be kind\n')
  expect(await book.command('set', ' \n')).toEqual({ ok: false, text: command.emptyBody })
  expect(await book.read()).toEqual({ text: 'Be kind', path, custom: true })

  writeFileSync(path, ' \n')
  expect(await book.command('show', '')).toEqual(first)
  rmSync(path)
  mkdirSync(path)
  expect((await book.command('set', 'x')).ok).toBe(false)
  expect((await book.read()).custom).toBe(false)
})

test('a note that the person keeps elsewhere is changed there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'style-'))
  const own = join(folder, 'dotfiles', 'style.md')
  symlinkSync(own, join(folder, 'reply-style.md'))
  const book = new StyleBook(folder)
  for (const text of ['Be kind', 'Be brief']) {
    expect((await book.command('set', text)).ok).toBe(true)
    expect(readFileSync(own, 'utf8')).toBe(`${text}\n`)
  }
})
