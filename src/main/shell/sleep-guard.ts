import type { Frame } from '../frame/port'

/** Keeps the Mac from idle sleep while an AI works; the display may turn off. */
export class SleepGuard {
  private blocker: number | null = null
  private disposed = false

  constructor(private readonly frame: Pick<Frame, 'startPowerBlocker' | 'stopPowerBlocker'>) {}

  /** Called at every publication: only a change reaches the system. */
  set(awake: boolean): void {
    if (this.disposed || awake === (this.blocker !== null)) return
    if (this.blocker === null) this.blocker = this.frame.startPowerBlocker()
    else {
      this.frame.stopPowerBlocker(this.blocker)
      this.blocker = null
    }
  }

  dispose(): void {
    this.set(false)
    this.disposed = true
  }
}
