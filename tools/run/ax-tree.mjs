// The module that reads other applications' screens. Only a Mac has them, and only its own tools can
// build it; npm would ask for more.

import { spawnSync } from 'node:child_process'
import { mkdirSync, renameSync, statSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'

/** @param {string} root */
export function buildAxTree(root, platform = process.platform) {
  if (platform !== 'darwin') return
  const folder = join(root, 'native', 'ax-tree')
  const source = join(folder, 'ax-tree.cc')
  const built = join(folder, 'build', 'ax-tree.node')
  if (timeOf(built) > timeOf(source)) return
  const unread = 'Sessions can’t read Slack conversations:'
  // Without the tools, `xcrun` would open a dialog at every start.
  if (spawnSync('xcode-select', ['-p'], { stdio: 'ignore' }).status !== 0) {
    console.error(`${unread} install Apple’s command line tools with xcode-select --install`)
    return
  }
  mkdirSync(join(folder, 'build'), { recursive: true })
  const made = `${built}.${process.pid}`
  const { include_dir: headers } = createRequire(join(root, 'package.json'))('node-api-headers')
  const { status, stderr, error } = spawnSync(
    'xcrun',
    [
      'clang++',
      ...['-std=c++17', '-O2', '-bundle', '-undefined', 'dynamic_lookup'],
      ...['-arch', 'arm64', '-arch', 'x86_64', '-mmacosx-version-min=11.0'],
      ...['-framework', 'ApplicationServices', '-framework', 'AppKit'],
      ...['-I', headers, source, '-o', made],
    ],
    { encoding: 'utf8' },
  )
  if (status === 0) renameSync(made, built)
  else {
    const lines = (stderr || error?.message || '').split('\n').filter(line => line.trim() !== '')
    // Warnings stand before it. A licence that nobody has agreed to is no error in its own words.
    const why = lines.find(line => /error/i.test(line)) ?? lines[0] ?? ''
    console.error(`${unread} their reader could not be built. ${why}`)
  }
}

function timeOf(file) {
  return statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0
}
