import { type PrWatch, readStoredWatch } from '../../shared/team/pr-watch'
import { eventsWritten } from './events-written'
import { JsonFile, listUnder } from './json-file'

/** `pr-watch.json`: the pull requests that teams go on watching after their members' reports. */
export class PrWatchStore {
  private readonly file: JsonFile
  private readonly watches = new Map<string, PrWatch>()

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    for (const row of listUnder(value, 'watches')) {
      const watch = readStoredWatch(row)
      if (watch) this.watches.set(keyOf(watch.repoPath, watch.pr), watch)
    }
  }

  all(): PrWatch[] {
    return [...this.watches.values()]
  }

  async put(watch: PrWatch): Promise<void> {
    this.watches.set(keyOf(watch.repoPath, watch.pr), watch)
    await this.write()
  }

  async remove(repoPath: string, pr: number): Promise<void> {
    if (this.watches.delete(keyOf(repoPath, pr))) await this.write()
  }

  /** The watch goes on from memory; at worst its news is told again after a restart. */
  private async write(): Promise<void> {
    try {
      await this.file.write({ watches: this.all() }, eventsWritten())
    } catch (error) {
      console.warn('Could not write pr-watch.json, the state in memory counts', error)
    }
  }
}

function keyOf(repoPath: string, pr: number): string {
  return `${pr} ${repoPath}`
}
