import { resolve } from 'node:path'

/** Work that must run one after another, for each clone by itself. */
export class Lanes {
  private readonly last = new Map<string, Promise<unknown>>()

  run<T>(repoPath: string, work: () => Promise<T>): Promise<T> {
    const key = resolve(repoPath)
    const done = (this.last.get(key) ?? Promise.resolve()).then(work)
    const tail = done
      .catch(() => {})
      .then(() => {
        if (this.last.get(key) === tail) this.last.delete(key)
      })
    this.last.set(key, tail)
    return done
  }
}
