import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT } from './prepare.mjs'

/** The browser that tests look at pages with; installed first where Debian's packages have it. */
export async function browserForTests() {
  // Only here are the packages sure to be installed.
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(join(ROOT, 'test/browser.ts'))
  const isThere = module.findQuickBrowser() && module.findBrowser()
  if (!isThere && existsSync('/usr/bin/apt-get') && process.getuid?.() === 0) {
    console.log('Installing Debian’s chromium for the tests')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const apt = (...args) => spawnSync('apt-get', ['-q', ...args], { env, stdio: 'inherit' })
    apt('update')
    // One by one: not every release has the second.
    for (const name of ['chromium', 'chromium-headless-shell']) {
      apt('install', '-y', '--no-install-recommends', name)
    }
  }
  return module.findTestBrowser()
}
