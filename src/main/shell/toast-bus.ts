const MAX_QUEUED = 5

/**
 * The one place where the main process tells the user that something failed. It decides only when:
 * what is reported before the page listens waits for it. Reporting never throws, so that one
 * failure doesn't become two.
 */
export class ToastBus {
  private queued: string[] = []
  private send: ((text: string) => void) | null = null
  private live = false

  connect(send: (text: string) => void): void {
    this.send = send
  }

  /** The page listens. A page that is loaded again doesn't get the failures of the start again. */
  ready(): void {
    if (this.live) return
    this.live = true
    for (const text of this.queued.splice(0)) this.emit(text)
  }

  /** `text` is one sentence for the screen; `cause` goes to the log only. */
  show(text: string, cause?: unknown): void {
    if (cause === undefined) console.error(text)
    else console.error(text, cause)
    const said = text.trim()
    if (said === '') return
    if (this.live) this.emit(said)
    else this.queued = [...this.queued.filter(other => other !== said), said].slice(-MAX_QUEUED)
  }

  private emit(text: string): void {
    try {
      this.send?.(text)
    } catch {
      // The window is going away, and with it whoever would read this.
    }
  }
}

export const toasts = new ToastBus()
