import { spawnSync } from 'node:child_process'
import { rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Zips the application and lists it, beside it. The folder then goes to the web server as it is.
 * A zip that isn't whole never has the name of one that is.
 */
export async function publish(folder: string, address: string, version: string): Promise<void> {
  const name = `Vantrel-${version}.zip`
  const part = join(folder, `${name}.part`)
  await rm(part, { force: true })
  // It keeps the links in Electron's frameworks, which the signature counts on.
  const args = ['-c', '-k', '--sequesterRsrc', '--keepParent', join(folder, 'Vantrel.app'), part]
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
}

/** What an installed application reads to learn of a newer version. */
export function releases(version: string, url: string, at: Date): string {
  const updateTo = { version, name: version, url, pub_date: at.toISOString(), notes: '' }
  const list = { currentRelease: version, releases: [{ version, updateTo }] }
  return `${JSON.stringify(list, null, 2)}\n`
}
