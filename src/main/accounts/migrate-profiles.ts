import type { Dirent } from 'node:fs'
import { mkdir, readdir, readFile, realpath, rename, rm, stat } from 'node:fs/promises'
import { isAbsolute, join, relative, resolve, sep } from 'node:path'
import { asName, asRecord } from '../../shared/read'
import { isMissing } from '../stores/json-file'
import { defaultConfigDir, isThere } from './config-dir'

/** What `--resume` needs. The login of an old folder stays there, or it would replace the user's. */
const CARRIED_ENTRIES = ['projects', 'sessions', 'shell-snapshots'] as const

/**
 * A former version gave every account a folder below "profiles". Moves their conversations to the
 * user's own folder, where sessions look for them now, and removes the old folders. The ledger of
 * that version marks that this is still to be done. Answers what was carried, for the log.
 */
export async function migrateProfiles(
  stateDir: string,
  target = defaultConfigDir(),
): Promise<string[]> {
  const ledger = join(stateDir, 'profiles.json')
  const profiles = join(stateDir, 'profiles')
  const listed = await readLedger(ledger)
  if (!listed) return []
  if (await isInside(target, profiles)) {
    console.warn(`The old profiles stay where they are: ${target} is one of them`)
    return []
  }
  const rows = listed.filter(({ configDir }) => resolve(configDir) !== resolve(target))
  const carried: string[] = []
  let failed = false
  for (const { id, configDir } of rows) {
    for (const name of CARRIED_ENTRIES) {
      try {
        if (await mergeInto(join(configDir, name), join(target, name))) {
          carried.push(`${id}/${name}`)
        }
      } catch (error) {
        failed = true
        console.warn(`Could not carry ${name} from ${configDir}`, error)
      }
    }
  }
  // The next start tries again what couldn't be moved.
  if (!failed) await clearAway(profiles, ledger, rows)
  return carried
}

interface Row {
  id: string
  configDir: string
}

async function readLedger(path: string): Promise<Row[] | null> {
  try {
    const { profiles } = asRecord(JSON.parse(await readFile(path, 'utf8')))
    if (!Array.isArray(profiles)) throw new Error('no list of profiles')
    return profiles.map(asRecord).flatMap(row => {
      const [id, configDir] = [asName(row.id), asName(row.configDir)]
      return id === null || configDir === null ? [] : [{ id, configDir }]
    })
  } catch (error) {
    if (!isMissing(error))
      console.warn(`${path} could not be read, so the old profiles stay`, error)
    return null
  }
}

/** Links count as what they lead to: the user's own folder may be one. */
async function isInside(path: string, folder: string): Promise<boolean> {
  const real = (place: string) => realpath(place).catch(() => resolve(place))
  const ways = [relative(folder, path), relative(await real(folder), await real(path))]
  return ways.some(way => way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way))
}

/** Moves what the target lacks, folder by folder; nothing there is ever written over. */
async function mergeInto(src: string, dst: string): Promise<boolean> {
  const entries = await entriesOf(src)
  if (entries.length === 0) return false
  await mkdir(dst, { recursive: true })
  let moved = false
  for (const entry of entries) {
    const [from, to] = [join(src, entry.name), join(dst, entry.name)]
    if (!(await isThere(to))) {
      await rename(from, to)
      moved = true
    } else if (entry.isDirectory() && (await isFolder(to))) {
      moved = (await mergeInto(from, to)) || moved
    }
  }
  return moved
}

async function clearAway(profiles: string, ledger: string, rows: Row[]): Promise<void> {
  try {
    const folders = [
      ...(await entriesOf(profiles)).map(({ name }) => join(profiles, name)),
      ...rows.map(({ configDir }) => configDir),
    ]
    const places = folders.flatMap(folder => CARRIED_ENTRIES.map(name => join(folder, name)))
    const left = await Promise.all(places.map(holdsFiles))
    if (left.includes(true)) {
      console.warn(`${profiles} stays: some of its conversations exist elsewhere under their name`)
    } else await rm(profiles, { recursive: true, force: true })
    await rm(ledger, { force: true })
  } catch (error) {
    console.warn('The old profiles could not be removed', error)
  }
}

async function holdsFiles(folder: string): Promise<boolean> {
  for (const entry of await entriesOf(folder)) {
    if (!entry.isDirectory() || (await holdsFiles(join(folder, entry.name)))) return true
  }
  return false
}

/** None of what is no folder. Any other failure is thrown: taken for empty, it would be removed. */
async function entriesOf(folder: string): Promise<Dirent[]> {
  return readdir(folder, { withFileTypes: true }).catch(error => {
    if (isMissing(error) || error.code === 'ENOTDIR') return []
    throw error
  })
}

async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    found => found.isDirectory(),
    () => false,
  )
}
