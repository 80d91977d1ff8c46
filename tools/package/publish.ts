import { spawnSync } from 'node:child_process'
import { rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Leaves of the application its zip and a list that names it: the folder goes to the web server as it
 * is. A zip that isn't whole never has the name of one that is.
 */
export async function publish(folder: string, address: string, version: string): Promise<void> {
  const name = `Vantrel-${version}.zip`
  const app = join(folder, 'Vantrel.app')
  const part = join(folder, `${name}.part`)
  await rm(part, { force: true })
  // It keeps the links in Electron's frameworks, which the signature counts on.
  const args = ['-c', '-k', '--sequesterRsrc', '--keepParent', app, part]
  const { status, error } = spawnSync('ditto', args, { stdio: 'inherit' })
  if (status !== 0) {
    await rm(part, { force: true })
    throw new Error(`ditto could not zip the application${error ? `: ${error.message}` : ''}`)
  }
  await rename(part, join(folder, name))
  await writeFile(
    join(folder, 'releases.json'),
    releases(version, `${address}/${name}`, new Date()),
  )
  await rm(app, { recursive: true })
}

/** What an installed application reads to learn of a newer version. */
function releases(version: string, url: string, at: Date): string {
  // The updater's dates have no milliseconds.
  const pub_date = at.toISOString().replace(/\.\d+/, '')
  const updateTo = { version, name: version, url, pub_date, notes: '' }
  const list = { currentRelease: version, releases: [{ version, updateTo }] }
  return `${JSON.stringify(list, null, 2)}\n`
}
