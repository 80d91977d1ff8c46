import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { DesktopNotice, SoundRole } from '../../shared/shell/notification'
import type { Frame, FrameNotification } from '../frame/port'
import { soundFile } from './sounds'
import { toasts } from './toast-bus'

/**
 * Closing isn't always told, and an application that runs for weeks must not keep them all. What it
 * lets go vanishes from the notification centre.
 */
const LIVE_MAX = 1000

interface NotifierDeps {
  frame: Pick<Frame, 'notificationsSupported' | 'createNotification' | 'setBadge'>
  enabled: boolean
  sounds: Record<SoundRole, string>
  /** The user pressed a session's notification. */
  onClick(sessionId: string): void
}

/** Calls the user back through the desktop, also when the window is in front. */
export class Notifier {
  /** Held so that they stay there and a click still arrives, oldest first. */
  private readonly live = new Set<FrameNotification>()
  private badge: string | null = null
  private lastFailure: string | null = null

  constructor(private readonly deps: NotifierDeps) {
    // The first question makes macOS ask the person, and it refuses all that comes before their answer.
    if (deps.enabled) deps.frame.notificationsSupported()
  }

  get liveCount(): number {
    return this.live.size
  }

  notify({ sessionId, title, subtitle, body, sound }: DesktopNotice): void {
    const { enabled, frame, sounds, onClick } = this.deps
    if (!enabled || !frame.notificationsSupported()) return
    try {
      const notification = frame.createNotification(
        { title, subtitle, body, sound: sound && soundFile(sounds[sound]) },
        {
          click: () => {
            if (this.live.delete(notification) && sessionId !== null) onClick(sessionId)
          },
          close: () => this.live.delete(notification),
          failed: error => {
            this.live.delete(notification)
            this.tellFailure(error)
          },
        },
      )
      const [oldest] = this.live
      if (oldest && this.live.size >= LIVE_MAX) this.live.delete(oldest)
      this.live.add(notification)
      notification.show()
    } catch (error) {
      this.tellFailure(messageOf(error))
    }
  }

  /** Called at every publication, so it touches the Dock only for a new number. */
  setBadge(count: number): void {
    const text = count > 0 ? String(count) : ''
    if (!this.deps.enabled || text === this.badge) return
    this.badge = text
    this.deps.frame.setBadge(text)
  }

  /** A permission that was refused stays refused: once is enough. */
  private tellFailure(error: string): void {
    if (error === this.lastFailure) return
    this.lastFailure = error
    toasts.show(t.notify.failed, error)
  }
}
