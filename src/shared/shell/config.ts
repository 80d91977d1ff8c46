import { isLocale, type Locale } from '../i18n'
import { asList, asName, asRecord, asText } from '../read'
import type { SlashCommand } from '../session/events'
import type { ModelChoice } from '../session/models'
import { parseSlashCommands } from '../session/stream-reader'
import { isTrashRetention, type TrashRetention } from '../trash'
import type { SoundRole } from './notification'
import { type Theme, toNextUi, toTheme } from './theme'

/** The whole of `config.json`, in the order in which it is written. */
export interface AppConfig {
  aiDigest: boolean
  notifications: boolean
  sounds: Record<SoundRole, string>
  confirmQuit: boolean
  clamshell: boolean
  /** Last known commands by repository path. */
  slashCommands: Record<string, SlashCommand[]>
  defaultModel: string
  models: ModelChoice[]
  /** From before there were accounts; carried into one at the next start. */
  bedrock: LegacyBedrock
  /** Null follows the system. */
  locale: Locale | null
  githubViewer: boolean
  trashRetention: TrashRetention
  repoTabOrder: string[]
  teamSideOrder: string[]
  theme: Theme
  nextUi: boolean
}

export interface LegacyBedrock {
  enabled: boolean
  profile: string
  region: string
  env: Record<string, string>
}

const DEFAULT_MODEL = 'opus'

/** The sounds that come with the application. */
export const DEFAULT_SOUNDS: Readonly<Record<SoundRole, string>> = {
  attention: 'vantrel-attention',
  done: 'vantrel-done',
  stopped: 'vantrel-stopped',
}

export const NO_LEGACY_BEDROCK: Readonly<LegacyBedrock> = {
  enabled: false,
  profile: '',
  region: '',
  env: {},
}

/** Any parsed file as a whole configuration: each value that can't be used reads as its default. */
export function fromParsed(value: unknown): AppConfig {
  const stored = asRecord(value)
  return {
    // These are on by default; a value that says nothing leaves them on.
    aiDigest: stored.aiDigest !== false,
    notifications: stored.notifications !== false,
    sounds: readSounds(stored.sounds),
    confirmQuit: stored.confirmQuit !== false,
    clamshell: stored.clamshell !== false,
    slashCommands: readSlashCommands(stored.slashCommands),
    defaultModel: readDefaultModel(stored.defaultModel),
    models: readModels(stored.models),
    bedrock: readBedrock(stored.bedrock),
    locale: isLocale(stored.locale) ? stored.locale : null,
    githubViewer: stored.githubViewer !== false,
    trashRetention: isTrashRetention(stored.trashRetention) ? stored.trashRetention : null,
    repoTabOrder: readOrder(stored.repoTabOrder),
    teamSideOrder: readOrder(stored.teamSideOrder),
    theme: toTheme(stored.theme),
    nextUi: toNextUi(stored.nextUi),
  }
}

function readSounds(value: unknown): Record<SoundRole, string> {
  const stored = asRecord(value)
  const read = (role: SoundRole) => {
    const name = asName(stored[role])
    // The former sounds are removed from the computer at every start.
    return name === null || name === `quorl-${role}` ? DEFAULT_SOUNDS[role] : name
  }
  return { attention: read('attention'), done: read('done'), stopped: read('stopped') }
}

function readSlashCommands(value: unknown): Record<string, SlashCommand[]> {
  const lists = Object.entries(asRecord(value)).map(
    ([repoPath, list]) => [repoPath, parseSlashCommands(list)] as const,
  )
  return Object.fromEntries(lists.filter(([, list]) => list.length > 0))
}

function readDefaultModel(value: unknown): string {
  return asName(value) ?? DEFAULT_MODEL
}

function readModels(value: unknown): ModelChoice[] {
  return asList(value).flatMap(item => {
    const stored = asRecord(item)
    const id = asName(stored.value)
    if (id === null) return []
    return {
      value: id,
      resolved: asText(stored.resolved),
      label: asName(stored.label) ?? id,
      description: asText(stored.description),
      disabled: stored.disabled === true,
      effortLevels: asList(stored.effortLevels).filter(level => typeof level === 'string'),
    }
  })
}

function readBedrock(value: unknown): LegacyBedrock {
  const { enabled, profile, region, env } = asRecord(value)
  return {
    enabled: enabled === true,
    profile: asText(profile).trim(),
    region: asText(region).trim(),
    env: readEnvBundle(env),
  }
}

/** Environment variables; a number or a switch written by hand counts as its text. */
function readEnvBundle(value: unknown): Record<string, string> {
  const usable = Object.entries(asRecord(value)).filter(
    ([name, held]) =>
      /^[A-Za-z_][A-Za-z0-9_]*$/.test(name) &&
      ['string', 'number', 'boolean'].includes(typeof held),
  )
  return Object.fromEntries(usable.map(([name, held]) => [name, String(held)]))
}

/** An order chosen by the user: names, each once. */
export function readOrder(value: unknown): string[] {
  return [...new Set(asList(value).flatMap(name => asName(name) ?? []))]
}
