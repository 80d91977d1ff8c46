import { setTimeout as pause } from 'node:timers/promises'
import { t } from '../../shared/i18n'
import { shorten } from '../../shared/long-text'
import type { Frame, FrameWindow } from '../frame/port'
import { showMainWindow } from './main-window'

/** The one question between the user and the end of every running session. */
interface QuitGate {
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
      console.error('Could not ask whether to quit', error)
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

const PROGRAMS_MAX = 5
const COMMAND_MAX = 80
/** Whoever quits and sees nothing happen ends the application by force. */
const PATIENCE_MS = 1500

/**
 * Asked by the main process: the page may be frozen, or show something that can't be closed. It names the
 * programs of sessions that would end with the application.
 */
export async function confirmQuit(
  frame: Frame,
  window: FrameWindow,
  programs: () => Promise<string[]>,
): Promise<boolean> {
  const { message, detail: kept, ok, cancel, programsEnd } = t.notify.quit
  const late = pause(PATIENCE_MS, [], { ref: false })
  const running = await Promise.race([programs().catch(() => []), late])
  const named = running.slice(0, PROGRAMS_MAX).map(command => shorten(command, COMMAND_MAX))
  const more = running.length - named.length
  const detail = running.length > 0 ? `${kept}\n\n${programsEnd(named, more)}` : kept
  const buttons = [ok, cancel]
  // It stands on the window. Whoever quits from the Dock may have that hidden, or behind others.
  showMainWindow(frame)
  return (await window.ask({ message, detail, buttons, defaultId: 1, cancelId: 1 })) === 0
}
