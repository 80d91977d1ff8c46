/**
 * What a ledger holds in memory. A change counts at once. When it can't be written, the old value
 * counts again, unless a later change came: that one holds both, and its own writing decides.
 */
export class Held<T> {
  constructor(
    public value: T,
    /** What counts when a change fails. */
    public sure = value,
  ) {}

  /** Read from the file, or true whatever becomes of its writing. */
  set(value: T): void {
    this.value = value
    this.sure = value
  }

  async change(next: T, write: () => Promise<unknown>): Promise<void> {
    this.value = next
    try {
      await write()
      this.sure = next
    } catch (error) {
      if (this.value === next) this.value = this.sure
      throw error
    }
  }
}
