/** A process that clings gets 2 s, and then what it left running as much. */
const HOLD_MS = 5000

/** What happens when the application quits: once, in order, each step whatever the others did. */
export class QuitSteps {
  private readonly steps: (() => void)[] = []
  private readonly holds: (() => Promise<unknown>)[] = []
  private ending: Promise<void> | null = null

  add(step: () => void): void {
    this.steps.push(step)
  }

  hold(until: () => Promise<unknown>): void {
    this.holds.push(until)
  }

  /** Resolves when the process may end. */
  run(): Promise<void> {
    this.ending ??= this.end()
    return this.ending
  }

  private async end(): Promise<void> {
    for (const step of this.steps) {
      try {
        step()
      } catch (error) {
        console.error('A step of quitting failed', error)
      }
    }
    const late = new Promise(resolve => setTimeout(resolve, HOLD_MS))
    const held = Promise.allSettled(this.holds.map(async until => until()))
    await Promise.race([late, held])
  }
}
