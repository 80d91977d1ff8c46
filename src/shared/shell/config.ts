import type { Locale } from '../i18n'
import type { SlashCommand } from '../session/events'
import type { ModelChoice } from '../session/models'
import type { TrashRetention } from '../trash'
import type { SoundRole } from './notification'
import type { Theme } from './theme'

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
