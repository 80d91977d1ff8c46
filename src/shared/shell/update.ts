/** `ready`: the version that waits to be installed. */
export interface UpdateStatus {
  ready: string | null
}
