import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { buildAxTree } from './ax-tree.mjs'

test('whoever starts the application reads why Apple’s compiler refused', () => {
  const root = mkdtempSync(join(tmpdir(), 'build-'))
  mkdirSync(join(root, 'native/ax-tree'), { recursive: true })
  writeFileSync(join(root, 'native/ax-tree/ax-tree.cc'), '')
  symlinkSync(join(import.meta.dirname, '../../node_modules'), join(root, 'node_modules'))
  writeFileSync(join(root, 'xcode-select'), '#!/bin/sh\n', { mode: 0o755 })
  vi.stubEnv('PATH', `${root}:${process.env.PATH}`)
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  const refusals = [
    ['\nYou have not agreed to the license.\nRun it again then.', 'You have not agreed'],
    ['a.cc:1: warning: odd\na.cc:2: error: no such thing', 'a.cc:2: error'],
  ] as const
  for (const [says, why] of refusals) {
    writeFileSync(join(root, 'xcrun'), `#!/bin/sh\necho '${says}' >&2\nexit 69\n`, { mode: 0o755 })
    buildAxTree(root, 'darwin')
    expect(told).toHaveBeenLastCalledWith(expect.stringContaining(why))
  }
})
