import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Push } from '../../shared/api-spec'
import { t } from '../../shared/i18n'
import { type ActionResult, messageOf } from '../../shared/result'
import type { UpdateStatus } from '../../shared/shell/update'
import type { Frame, UpdateClient } from '../frame/port'
import { toasts } from './toast-bus'

const INTERVAL_MS = 21_600_000

interface UpdateRunnerDeps {
  packaged: boolean
  /** Null: this application has nowhere to look for newer versions. */
  createClient(): UpdateClient | null
  push: Push
  /** Answers how to take it back. */
  skipQuitGate(): () => void
}

/** Keeps a packaged application up to date. The user decides when it starts into the new version. */
export class UpdateRunner {
  private ready: string | null = null
  private client: UpdateClient | null = null
  private downloaded: string | null = null
  /** There while an installation is under way. */
  private closeGate: (() => void) | null = null
  private lastWarning: string | null = null

  constructor(private readonly deps: UpdateRunnerDeps) {}

  status(): UpdateStatus {
    return { ready: this.ready }
  }

  /** Answers before the application begins to quit, so that the window hears it. */
  run(): ActionResult {
    const { client } = this
    if (!client || this.ready === null) return { ok: false, reason: t.notify.updateNotReady }
    this.closeGate ??= this.deps.skipQuitGate()
    setImmediate(() => {
      try {
        client.quitAndInstall()
      } catch (error) {
        this.failInstall(error)
      }
    })
    return { ok: true }
  }

  /** Answers how to stop. */
  watch(): () => void {
    if (!this.deps.packaged) return () => {}
    try {
      this.client = this.deps.createClient()
    } catch (error) {
      this.warnOnce(error)
      return () => {}
    }
    const { client } = this
    if (!client) return () => {}
    client.onError(error => (this.closeGate ? this.failInstall(error) : this.warnOnce(error)))
    client.onDownloaded(version => {
      this.downloaded = version
    })
    // Only what is downloaded and staged can be installed at the press of a button.
    client.onStaged(() => {
      if (this.downloaded !== null) this.setReady(this.downloaded)
    })
    void this.check(client)
    const timer = setInterval(() => void this.check(client), INTERVAL_MS)
    return () => clearInterval(timer)
  }

  private async check(client: UpdateClient): Promise<void> {
    // Each check would download it again.
    if (this.ready !== null) return
    try {
      const { download } = await client.check()
      this.lastWarning = null
      download?.catch(error => this.warnOnce(error))
    } catch (error) {
      this.warnOnce(error)
    }
  }

  /** To the log only, once a cause: whoever is offline would hear of it every few hours. */
  private warnOnce(error: unknown): void {
    const line = firstLine(error)
    if (line === this.lastWarning) return
    this.lastWarning = line
    console.warn(`Could not look for updates: ${line}`)
  }

  private failInstall(error: unknown): void {
    // The application goes on, so the next attempt to quit must ask again.
    this.closeGate?.()
    this.closeGate = null
    toasts.show(t.notify.updateFailed(firstLine(error)), error)
    this.setReady(null)
  }

  private setReady(version: string | null): void {
    this.ready = version
    this.deps.push('onUpdateStatus', this.status())
  }
}

function firstLine(error: unknown): string {
  return messageOf(error).split('\n')[0] ?? ''
}

/**
 * Whoever packages the application for others puts the address of its updates beside it. One that was
 * packed for a single Mac has none.
 */
export function createUpdateClient(frame: Frame): UpdateClient | null {
  const file = join(frame.resourcesDir, 'update-feed.txt')
  if (!existsSync(file)) return null
  const feed = readFileSync(file, 'utf8').trim()
  return frame.createUpdateClient({ feed, headers: { 'x-vantrel-version': frame.appVersion } })
}
