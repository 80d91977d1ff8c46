export interface ReaderStatus {
  /** The module that reads the screen is there. */
  tool: boolean
  /** The system allows it to read. */
  trusted: boolean
  readers: ReaderAppStatus[]
}

export interface ReaderAppStatus {
  reader: string
  label: string
  app: string
  installed: boolean
  running: boolean
  /** Workspaces met so far: the host in links and the id behind it. */
  workspaces: { where: string; workspace: string }[]
}
