/** What happens when the application quits: once, in order, each step whatever the others did. */
export class QuitSteps {
  private readonly steps: (() => void)[] = []
  private done = false

  add(step: () => void): void {
    this.steps.push(step)
  }

  run(): void {
    if (this.done) return
    this.done = true
    for (const step of this.steps) {
      try {
        step()
      } catch (error) {
        console.error('A step of quitting failed', error)
      }
    }
  }
}
