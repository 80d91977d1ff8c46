import { asRecord } from '../../shared/read'
import {
  EMPTY_REPO_SETUP,
  isEmptyRepoSetup,
  normalizeRepoSetup,
  type RepoSetup,
} from '../../shared/setup/repo-setup'
import { JsonFile } from './json-file'

/** `repo-setup.json`: how new worktrees are prepared, by the main clone's path. */
export class RepoSetupStore {
  private readonly file: JsonFile
  private readonly setups = new Map<string, RepoSetup>()

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    for (const [repoPath, stored] of Object.entries(asRecord(asRecord(value).repos))) {
      this.keep(repoPath, normalizeRepoSetup(stored))
    }
  }

  get(repoPath: string): Readonly<RepoSetup> {
    return this.setups.get(repoPath) ?? EMPTY_REPO_SETUP
  }

  async set(repoPath: string, setup: RepoSetup): Promise<void> {
    const previous = this.get(repoPath)
    const next = normalizeRepoSetup(setup)
    this.keep(repoPath, next)
    const kept = this.get(repoPath)
    try {
      await this.file.write({ repos: Object.fromEntries(this.setups) })
    } catch (error) {
      // A later change of the same repository stands.
      if (this.get(repoPath) === kept) this.keep(repoPath, previous)
      throw error
    }
  }

  private keep(repoPath: string, setup: RepoSetup): void {
    if (isEmptyRepoSetup(setup)) this.setups.delete(repoPath)
    else this.setups.set(repoPath, setup)
  }
}
