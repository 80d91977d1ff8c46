const SIZE = 512

/**
 * A list that never changes: whoever adds to it gets another one, which shares nearly everything
 * with it. A copied array of 100,000 entries for each new one would cost the window a frame.
 */
export class GrowingList<T> implements Iterable<T> {
  private constructor(
    /**
     * The items in arrays that are all full but the last. One in which nothing changed is the same
     * array in the next list: whoever computes something of all items keeps it by part.
     */
    readonly parts: readonly (readonly T[])[],
    readonly length: number,
  ) {}

  static of<T>(items: readonly T[] = []): GrowingList<T> {
    const parts: T[][] = []
    for (let at = 0; at < items.length; at += SIZE) parts.push(items.slice(at, at + SIZE))
    return new GrowingList(parts, items.length)
  }

  /** As an array's: from the end when negative. */
  at(index: number): T | undefined {
    const place = index < 0 ? this.length + index : index
    return this.parts[Math.floor(place / SIZE)]?.[place % SIZE]
  }

  append(items: readonly T[]): GrowingList<T> {
    if (items.length === 0) return this
    const full = this.parts.slice(0, Math.floor(this.length / SIZE))
    const rest = this.parts[full.length] ?? []
    const added = GrowingList.of([...rest, ...items])
    return new GrowingList([...full, ...added.parts], this.length + items.length)
  }

  /** With another item in a place that is taken already. */
  with(index: number, item: T): GrowingList<T> {
    const at = Math.floor(index / SIZE)
    const part = this.parts[at]
    if (!part || index >= this.length) throw new RangeError(`There is no item ${index}`)
    return new GrowingList(this.parts.with(at, part.with(index % SIZE, item)), this.length)
  }

  slice(start = 0, end = this.length): T[] {
    const first = Math.floor(start / SIZE)
    const parts = this.parts.slice(first, Math.ceil(end / SIZE))
    return parts.flat().slice(start - first * SIZE, end - first * SIZE)
  }

  *[Symbol.iterator](): Iterator<T> {
    for (const part of this.parts) yield* part
  }
}
