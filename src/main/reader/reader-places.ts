import { RepoKeyStore } from '../stores/repo-key-store'

/** Only of this reader anything is learned. */
const READER = 'slack'
const MAX_LABEL = 200

/**
 * What was learned from the screen. Both tables are files that anybody may edit, so a row is tested
 * when it is read and before it is written.
 */
export class ReaderPlaces {
  /** Workspace ids by the host in links. */
  private readonly hosts: RepoKeyStore
  /** By workspace id, what its button says: the buttons carry no id. */
  private readonly buttons: RepoKeyStore | null

  constructor(filePath: string, labelsPath?: string) {
    this.hosts = new RepoKeyStore(filePath)
    this.buttons = labelsPath === undefined ? null : new RepoKeyStore(labelsPath)
  }

  async load(): Promise<void> {
    await this.hosts.load()
    await this.buttons?.load()
  }

  known(reader: string): Record<string, string> {
    return reader === READER ? rowsOf(this.hosts, usablePair) : {}
  }

  async learn(reader: string, where: string, workspace: string): Promise<void> {
    if (reader === READER && usablePair(where, workspace)) await this.hosts.set(where, workspace)
  }

  async forget(reader: string, where: string): Promise<void> {
    if (reader === READER) await this.hosts.set(where, '')
  }

  labels(reader: string): Record<string, string> {
    return reader === READER && this.buttons ? rowsOf(this.buttons, usableLabel) : {}
  }

  async learnLabel(reader: string, workspace: string, label: string): Promise<void> {
    if (reader !== READER || !usableLabel(workspace, label)) return
    await this.buttons?.set(workspace, label)
  }

  async forgetLabel(reader: string, workspace: string): Promise<void> {
    if (reader === READER) await this.buttons?.set(workspace, '')
  }
}

function rowsOf(store: RepoKeyStore, usable: (key: string, value: string) => boolean) {
  const rows = Object.entries(store.entries())
  return Object.fromEntries(rows.filter(([key, value]) => usable(key, value)))
}

function usablePair(host: string, workspace: string): boolean {
  return /^[a-z0-9-]+(\.[a-z0-9-]+)+$/.test(host) && /^[A-Z0-9]+$/.test(workspace)
}

function usableLabel(workspace: string, label: string): boolean {
  return /^[TE][A-Z0-9]+$/.test(workspace) && label.trim() !== '' && label.length <= MAX_LABEL
}
