import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { type AppConfig, fromParsed } from '../../shared/shell/config'
import { isMissing } from '../stores/json-file'
import { linkedFile, replaceFile } from '../stores/linked-file'
import { toasts } from './toast-bus'

interface ConfigRead {
  config: AppConfig
  /** The file is no JSON. It is the user's own, so nothing is written over it. */
  corrupt: boolean
  /** Why an existing file couldn't be read. */
  failure?: unknown
}

export interface OpenConfig {
  current(): AppConfig
  /** Changes some keys of the file as it is now; edits made by hand meanwhile stay. */
  persist(build: (onDisk: AppConfig) => Partial<AppConfig>): void
}

export function openConfig(configPath: string): OpenConfig {
  clearRests(linkedFile(configPath))
  let current = loadConfig(configPath)
  return {
    current: () => current,
    persist(build) {
      const { config, corrupt, failure } = readConfig(configPath)
      if (corrupt) toasts.show(t.config.corrupt(configPath))
      else if (failure !== undefined) tellFailure(failure)
      else {
        current = { ...config, ...build(config) }
        saveConfig(configPath, current)
      }
    },
  }
}

export function loadConfig(filePath: string): AppConfig {
  return readConfig(filePath).config
}

function readConfig(filePath: string): ConfigRead {
  let text: string
  try {
    text = readFileSync(filePath, 'utf8')
  } catch (failure) {
    const read = { config: fromParsed({}), corrupt: false }
    return isMissing(failure) ? read : { ...read, failure }
  }
  try {
    return { config: fromParsed(JSON.parse(text)), corrupt: false }
  } catch {
    return { config: fromParsed({}), corrupt: true }
  }
}

/** Writes the whole file; a failure is told to the user. */
function saveConfig(filePath: string, config: AppConfig): void {
  try {
    replaceFile(filePath, `${JSON.stringify(config, null, 2)}\n`)
  } catch (error) {
    tellFailure(error)
  }
}

function tellFailure(error: unknown): void {
  toasts.show(t.config.saveFailed(messageOf(error)), error)
}

/** What earlier runs left that were killed while they wrote: it may hold tokens as well. */
function clearRests(target: string): void {
  const folder = dirname(target)
  try {
    for (const name of readdirSync(folder)) {
      if (name.startsWith(`${basename(target)}.tmp.`)) rmSync(join(folder, name), { force: true })
    }
  } catch (error) {
    if (!isMissing(error)) console.warn(`Could not tidy ${folder}`, error)
  }
}
