/** Whether a closed lid leaves running sessions at work. */
export interface ClamshellStatus {
  enabled: boolean
  ready: boolean
  /** For the user to run in a terminal; the application never does. */
  setupCommand: string
}
