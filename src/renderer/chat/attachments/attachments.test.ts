import { expect, test } from 'vitest'
import { baseName } from '../../../shared/attachments'
import { t } from '../../../shared/i18n'
import type { AttachApi } from './attach-api'
import { extLabel } from './ext-label'
import { takeFiles } from './take-files'

test.each([
  ['cart.png', 'PNG'],
  ['backup.tar.gz', 'GZ'],
  ['Makefile', 'FILE'],
  ['.gitignore', 'FILE'],
  ['page.xhtml', 'FILE'],
  ['cart.', 'FILE'],
])('the tile of %s says %s', (name, label) => {
  expect(extLabel(name)).toBe(label)
})

test('of several files those without a place are left out, and the last reason is told', async () => {
  const file = (name: string, type = '') => new File([''], name, { type })
  const api: AttachApi = {
    pathForFile: ({ name }) => (name.startsWith('/') ? name : ''),
    keep: async path => (path.endsWith('gone.txt') ? null : `/kept/${baseName(path)}`),
    writeCopy: async ({ name }) => (name === 'bad' ? null : `/copies/${baseName(name)}`),
    pick: async () => [],
    readImage: async () => null,
  }
  const files = [
    file('/a.txt'),
    file('bad', 'image/png'),
    file('shot', 'image/png'),
    file('words'),
    file('/b.png', 'image/png'),
    file('/Users/me/Library/TemporaryItems/NSIRD_1/c.png', 'image/png'),
    file('/private/var/folders/a1/b2/T/Simulator/d.mov'),
    file('/tmp/gone.txt'),
  ]
  const { taken, failure } = await takeFiles(files, api)
  expect(taken.map(({ path, image }) => [path, image?.name])).toEqual([
    ['/a.txt', undefined],
    ['/copies/shot', 'shot'],
    ['/b.png', '/b.png'],
    ['/kept/c.png', '/Users/me/Library/TemporaryItems/NSIRD_1/c.png'],
    ['/kept/d.mov', undefined],
    ['/tmp/gone.txt', undefined],
  ])
  expect(failure).toBe(t.chat.pasteNoEntity)
})
