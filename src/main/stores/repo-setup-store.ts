import { asRecord } from '../../shared/read'
import {
  EMPTY_REPO_SETUP,
  isEmptyRepoSetup,
  normalizeRepoSetup,
  type RepoSetup,
} from '../../shared/setup/repo-setup'
import { Held } from './held'
import { JsonFile } from './json-file'

/** `repo-setup.json`: how new worktrees are prepared, by the main clone's path. */
export class RepoSetupStore {
  private readonly file: JsonFile
  private readonly setups = new Held<ReadonlyMap<string, RepoSetup>>(new Map())

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    const rows = Object.entries(asRecord(asRecord(value).repos))
    const setups = rows.map(([path, stored]) => [path, normalizeRepoSetup(stored)] as const)
    this.setups.set(new Map(setups.filter(([, setup]) => !isEmptyRepoSetup(setup))))
  }

  get(repoPath: string): Readonly<RepoSetup> {
    return this.setups.value.get(repoPath) ?? EMPTY_REPO_SETUP
  }

  async set(repoPath: string, setup: RepoSetup): Promise<void> {
    const wanted = normalizeRepoSetup(setup)
    const next = new Map(this.setups.value)
    if (isEmptyRepoSetup(wanted)) next.delete(repoPath)
    else next.set(repoPath, wanted)
    await this.setups.change(next, () => this.file.write({ repos: Object.fromEntries(next) }))
  }

  /** For a clone that lies elsewhere now. What was chosen there holds. */
  async copy(from: string, to: string): Promise<void> {
    if (isEmptyRepoSetup(this.get(to))) await this.set(to, this.get(from))
  }
}
