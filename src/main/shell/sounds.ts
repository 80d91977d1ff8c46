import { readdirSync } from 'node:fs'
import { copyFile, mkdir, readdir, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, parse } from 'node:path'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { DEFAULT_SOUNDS } from '../../shared/shell/config'
import type { SoundRole } from '../../shared/shell/notification'
import type { Frame } from '../frame/port'

export const BUNDLED_SOUNDS = Object.values(DEFAULT_SOUNDS).map(name => `${name}.aiff`)
/** From when the application had another name. */
const LEGACY_SOUNDS = Object.keys(DEFAULT_SOUNDS).map(role => `quorl-${role}.aiff`)

export const userSoundDir = (home = homedir()) => join(home, 'Library/Sounds')

/** Where macOS looks for a sound; the first one is the user's. */
const soundDirs = () => [userSoundDir(), '/Library/Sounds', '/System/Library/Sounds']

interface InstallSounds {
  /** The application's own sounds. */
  assetDir: string
  /** The name that is to sound for each role. */
  names: Record<SoundRole, string>
  onFail(text: string, detail: unknown): void
  dirs?: string[]
}

/**
 * macOS finds a notification's sound by its name, and only in these folders; for a name it doesn't
 * find it plays its own sound and says nothing. Never rejects.
 */
export async function installSounds({
  assetDir,
  names,
  onFail,
  dirs = soundDirs(),
}: InstallSounds): Promise<void> {
  const [userDir = ''] = dirs
  await copyBundled(assetDir, userDir, onFail)
  const missing = await unresolved(names, dirs)
  if (missing.length === 0) return
  onFail(t.notify.soundsMissing(missing.join(', ')), t.notify.soundDirs(dirs.join(', ')))
}

async function copyBundled(
  assetDir: string,
  userDir: string,
  onFail: InstallSounds['onFail'],
): Promise<void> {
  try {
    await mkdir(userDir, { recursive: true })
  } catch (error) {
    onFail(t.notify.soundDirFailed(messageOf(error)), error)
    return
  }
  // Each time: an earlier start may have ended half-way through a file.
  for (const file of BUNDLED_SOUNDS) {
    await copyFile(join(assetDir, file), join(userDir, file)).catch(error =>
      onFail(t.notify.soundFileFailed(file, messageOf(error)), error),
    )
  }
  for (const file of LEGACY_SOUNDS) await rm(join(userDir, file), { force: true }).catch(() => {})
}

async function unresolved(names: Record<SoundRole, string>, dirs: string[]): Promise<string[]> {
  const listed = await Promise.all(dirs.map(dir => readdir(dir).catch(() => null)))
  if (listed.every(files => files === null)) return []
  const available = new Set(listed.flatMap(files => files ?? []).map(file => parse(file).name))
  return Object.entries(names)
    .filter(([, name]) => !available.has(name))
    .map(([role, name]) => `${role}=${name}`)
}

/** The settings name a sound, macOS wants its file. Looked up each time: the user may have replaced it. */
export function soundFile(name: string, dirs = soundDirs()): string {
  for (const dir of dirs) {
    const file = filesIn(dir).find(file => parse(file).name === name)
    if (file !== undefined) return file
  }
  return `${name}.aiff`
}

function filesIn(dir: string): string[] {
  try {
    return readdirSync(dir)
  } catch {
    return []
  }
}

export function soundAssetDir({ packaged, resourcesDir }: Frame): string {
  return packaged ? resourcesDir : join(resourcesDir, 'assets/sounds')
}
