import type { ClamshellStatus } from './clamshell'

/** What this computer has of the things that the application needs. */
export interface SetupStatus {
  developerTools: boolean
  claudeOnPath: boolean
  claudeVersion: string | null
  claudeLoggedIn: boolean
  gitIdentity: boolean
  clamshell: ClamshellStatus
  ghOnPath: boolean
  soundsInstalled: boolean
  accessibility: boolean
  logPath: string
}
