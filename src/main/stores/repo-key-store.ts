import { asName, asRecord } from '../../shared/read'
import { JsonFile } from './json-file'

/**
 * One setting of all repositories: a text by key, the key being the origin ("owner/repo") or the
 * path of a clone, never both in one file. No row means that the default applies.
 */
export class RepoKeyStore {
  private readonly file: JsonFile
  private values = new Map<string, string>()

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    for (const [key, stored] of Object.entries(asRecord(asRecord(value).repos))) {
      const text = asName(stored)
      if (key !== '' && text !== null) this.values.set(key, text)
    }
  }

  get(key: string): string | null {
    return this.values.get(key) ?? null
  }

  entries(): Record<string, string> {
    return Object.fromEntries(this.values)
  }

  keysFor(value: string): string[] {
    return [...this.values].filter(([, held]) => held === value).map(([key]) => key)
  }

  /** The empty text removes the row. */
  async set(key: string, value: string): Promise<void> {
    const previous = this.get(key)
    this.keep(key, value)
    try {
      await this.write()
    } catch (error) {
      // A later change of the same key stands.
      if ((this.get(key) ?? '') === value) this.keep(key, previous ?? '')
      throw error
    }
  }

  /** Removes every row of a value whose meaning is gone, such as a removed account. */
  async forget(value: string): Promise<void> {
    if (this.keysFor(value).length === 0) return
    const previous = this.values
    const next = new Map([...previous].filter(([, held]) => held !== value))
    this.values = next
    try {
      await this.write()
    } catch (error) {
      if (this.values === next) this.values = previous
      throw error
    }
  }

  private keep(key: string, value: string): void {
    if (value === '') this.values.delete(key)
    else this.values.set(key, value)
  }

  private write(): Promise<void> {
    return this.file.write({ repos: this.entries() })
  }
}
