import { t } from '../../shared/i18n'
import type { FrameWindow } from '../frame/port'

/** The one question between the user and the end of every running session. */
export interface QuitGate {
  /** Whether to go on now. Otherwise the caller cancels, and `retry` runs if the user agrees. */
  ask(retry: () => void): boolean
  /** Lets every attempt through, until the answered function is called. */
  skip(): () => void
}

/** `confirm`: null asks nobody. */
export function createQuitGate(confirm: (() => Promise<boolean>) | null): QuitGate {
  let confirmed = false
  let asking = false

  const decide = async (ask: () => Promise<boolean>, retry: () => void) => {
    asking = true
    const agreed = await ask().catch(error => {
      console.error('終了の確認を出せませんでした', error)
      // Quitting must stay possible.
      return true
    })
    asking = false
    if (!agreed) return
    confirmed = true
    retry()
  }

  return {
    ask(retry) {
      if (confirmed || confirm === null) return true
      if (!asking) void decide(confirm, retry)
      return false
    },
    skip() {
      confirmed = true
      return () => {
        confirmed = false
      }
    },
  }
}

/** Asked by the main process: the page may be frozen, or show something that can't be closed. */
export async function confirmQuit(window: FrameWindow): Promise<boolean> {
  const { message, detail, ok, cancel } = t.notify.quit
  const buttons = [ok, cancel]
  // It stands on the window, where nobody would see it.
  if (window.isMinimized()) window.restore()
  return (await window.ask({ message, detail, buttons, defaultId: 1, cancelId: 1 })) === 0
}
