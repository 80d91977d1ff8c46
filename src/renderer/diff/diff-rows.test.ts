import { expect, test } from 'vitest'
import { parseDiff } from '../../shared/git/diff'
import { langOf, toSplitRows } from './diff-rows'

test.each([
  [[' same'], 'same|same'],
  [['-a', '+b', '+c', ' same'], 'a|b _|c same|same'],
  [['+x', '-y', ' same'], 'y|x same|same'],
  [['-a', '-b', '-c', '+d'], 'a|d b|_ c|_'],
])('what changed stands side by side: %j', (lines, expected) => {
  const [file] = parseDiff(['diff --git a/f b/f', '@@ -1 +1 @@', ...lines].join('\n'))
  const rows = toSplitRows(file!.hunks[0]!.lines)
  const said = rows.map(({ left, right }) => `${left?.text ?? '_'}|${right?.text ?? '_'}`)
  expect(said.join(' ')).toBe(expected)
})

test.each([
  ['bin/run.SH', 'sh'],
  ['docs/notes.old.md', 'md'],
  ['Makefile', 'makefile'],
])('the language of %s', (path, lang) => {
  expect(langOf(path)).toBe(lang)
})
