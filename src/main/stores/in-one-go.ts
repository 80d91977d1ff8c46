/** Does one piece of work on a file after another. */
interface Queue {
  /** How many pieces it was given. */
  count: number
  queue(work: () => Promise<void>): Promise<void>
}

interface Waiting<T> {
  one: T
  /** Its turn in the file's queue. */
  turn: number
  isReady: boolean
}

/**
 * Changes of one file. Whoever's turn it is writes all that has come by then, so that a busy process
 * doesn't keep the last of many changes off the disk for seconds.
 */
export class InOneGo<T> {
  /** In the order of their turns. */
  private waiting: Waiting<T>[] = []

  constructor(
    private readonly file: Queue,
    private readonly write: (all: T[]) => Promise<void>,
  ) {}

  /** Resolves once it is on the disk. It goes there after `first`, as does all that came later. */
  add(one: T, first?: Promise<unknown>): Promise<void> {
    const mine = { one, turn: this.file.count, isReady: !first }
    this.waiting.push(mine)
    const ready = () => {
      mine.isReady = true
    }
    first?.then(ready, ready)
    return this.file.queue(async () => {
      if (!this.waiting.includes(mine)) return
      try {
        await first
        const all = this.withLater(mine)
        await this.write(all.map(({ one }) => one))
        this.waiting = this.waiting.slice(all.length)
      } catch (error) {
        // The others try again, each at its own turn.
        this.waiting.shift()
        throw error
      }
    })
  }

  /** Not beyond other work on the file, which may delete it. */
  private withLater({ turn }: Waiting<T>): Waiting<T>[] {
    const end = this.waiting.findIndex((other, at) => !other.isReady || other.turn !== turn + at)
    return this.waiting.slice(0, end < 0 ? undefined : end)
  }
}
