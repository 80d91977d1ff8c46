import { mock } from 'node:test'

const STEP_MS = 5000

/** The clock of this process, turned by hand. Other processes keep the true time. */
export class FastClock {
  constructor() {
    mock.timers.enable({ apis: ['setTimeout', 'setInterval', 'Date'], now: Date.now() })
  }

  async pass(minutes: number): Promise<void> {
    for (let ms = 0; ms < minutes * 60_000; ms += STEP_MS) await this.step(STEP_MS)
  }

  /** Waits for what may need other processes: hardly any time goes by here. */
  async until<T>(work: Promise<T>): Promise<T> {
    let isOver = false
    const end = work.finally(() => {
      isOver = true
    })
    while (!isOver) await this.step(1)
    return end
  }

  stop(): void {
    mock.timers.reset()
  }

  private async step(ms: number): Promise<void> {
    mock.timers.tick(ms)
    // What this began goes on until it waits for the clock again.
    for (let turn = 0; turn < 20; turn++) await new Promise(setImmediate)
  }
}
