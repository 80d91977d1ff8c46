import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT } from './prepare.mjs'

/** The browser that the journeys drive; installed first where Debian's packages have it. */
export async function browserForTests() {
  // Only here are the packages sure to be installed.
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(join(ROOT, 'src/main/frame/local/browser.ts'))
  const found = module.findBrowser()
  if (found) return found
  if (existsSync('/usr/bin/apt-get') && process.getuid?.() === 0) {
    console.log('No browser of the Chromium family found: installing Debian’s chromium')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const apt = args => spawnSync('apt-get', args, { env, stdio: 'inherit' }).status === 0
    if (
      apt(['update', '-q']) &&
      apt(['install', '-q', '-y', '--no-install-recommends', 'chromium'])
    ) {
      return module.findBrowser()
    }
  }
  return null
}
