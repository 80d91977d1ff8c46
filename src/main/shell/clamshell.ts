import { execFileSync } from 'node:child_process'
import { existsSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import {
  type ClamshellStatus,
  disableSleepArgs,
  LEGACY_SUDOERS_PATH,
  SUDOERS_PATH,
  setupCommand,
} from '../../shared/shell/clamshell'

const SUDO = '/usr/bin/sudo'
const TIMEOUT_MS = 5000
const REASSERT_MS = 60_000

interface ClamshellGuardDeps {
  /** The state folder. */
  dir: string
  enabled: boolean
  /** Elsewhere there is nothing to set, and nothing to ask the user for. */
  hasLid: boolean
  onStatus?(status: ClamshellStatus): void
  user?: string
  /** Runs `sudo`, and throws when it fails. */
  run?(args: string[]): void
  now?(): number
  sudoersPaths?: string[]
}

/**
 * Keeps a MacBook awake with its lid closed. That takes a setting of the whole machine which
 * outlives the application, so a marker file says that it was us who set it: while the file is
 * there, the setting has to be taken back.
 *
 * All of it is synchronous: setting and taking back can't overtake each other, and at the end the
 * process waits for the last one.
 */
export class ClamshellGuard {
  private readonly marker: string
  private readonly user: string
  private readonly run: (args: string[]) => void
  private readonly now: () => number
  private enabled: boolean
  private wanted = false
  private holding = false
  private assertedAt = 0
  /** The marker file is there. */
  private owed: boolean
  private releaseFailedAt = Number.NEGATIVE_INFINITY
  /** The sudoers file that failed, by its time. It isn't tried again before it changes. */
  private failedShape: string | null = null
  private published = ''
  private disposed = false

  constructor(private readonly deps: ClamshellGuardDeps) {
    this.marker = join(deps.dir, 'clamshell-on')
    this.user = deps.user ?? userName()
    this.run = deps.run ?? runSudo
    this.now = deps.now ?? Date.now
    this.enabled = deps.enabled
    this.owed = existsSync(this.marker)
  }

  /** Null on a machine without a lid. */
  status(): ClamshellStatus | null {
    if (!this.deps.hasLid) return null
    return { enabled: this.enabled, ready: this.ready, setupCommand: setupCommand(this.user) }
  }

  /** Called at every publication. */
  set(awake: boolean): void {
    this.wanted = awake
    this.apply()
  }

  setEnabled(enabled: boolean): void {
    if (enabled === this.enabled) return
    this.enabled = enabled
    this.apply()
    this.publish()
  }

  /** Takes back what a run that crashed left behind. A setting of the user's own stays. */
  recover(): void {
    this.release()
  }

  dispose(): void {
    this.release()
    // Sessions that end after this are still published.
    this.disposed = true
  }

  private apply(): void {
    if (this.disposed || !this.deps.hasLid) return
    if (this.enabled && this.wanted) this.hold()
    else if (this.holding || this.now() - this.releaseFailedAt >= REASSERT_MS) this.release()
  }

  /** Again after a while: another instance that quits takes the setting back for all. */
  private hold(): void {
    if (this.holding && this.now() - this.assertedAt < REASSERT_MS) return
    if (this.ready) {
      const owedBefore = this.owed
      try {
        // First the proof: the application may end right after the command.
        writeFileSync(this.marker, '')
        this.owed = true
        this.run(disableSleepArgs(true))
        this.holding = true
        this.assertedAt = this.now()
        this.failedShape = null
      } catch (error) {
        this.fail()
        // A command that was cut off may have done its work.
        if (!owedBefore && !isTimeout(error)) this.removeMarker()
      }
    }
    this.publish()
  }

  private release(): void {
    if (!this.owed) return
    try {
      this.run(disableSleepArgs(false))
      this.removeMarker()
      this.holding = false
      this.failedShape = null
    } catch {
      this.releaseFailedAt = this.now()
      this.fail()
    }
    this.publish()
  }

  private fail(): void {
    this.holding = false
    this.failedShape = this.shape()
  }

  /** A marker that can't be removed costs one release too many. */
  private removeMarker(): void {
    try {
      rmSync(this.marker, { force: true })
      this.owed = false
    } catch (error) {
      console.warn(`Could not remove ${this.marker}`, error)
    }
  }

  private get ready(): boolean {
    if (!this.enabled) return true
    const shape = this.shape()
    return shape !== null && shape !== this.failedShape
  }

  private shape(): string | null {
    for (const path of this.deps.sudoersPaths ?? [SUDOERS_PATH, LEGACY_SUDOERS_PATH]) {
      try {
        return String(statSync(path).mtimeMs)
      } catch {
        // Not installed under this name.
      }
    }
    return null
  }

  private publish(): void {
    const status = this.status()
    if (!status) return
    const text = `${status.enabled}:${status.ready}`
    if (text === this.published) return
    this.published = text
    this.deps.onStatus?.(status)
  }
}

/** A user without an entry on this machine has no name, and must not keep the application shut. */
function userName(): string {
  try {
    return userInfo().username
  } catch {
    return process.env.USER ?? ''
  }
}

/**
 * Through a shell, which is killed at the limit: `sudo` belongs to root, and waiting for it would
 * hold up the whole application.
 */
function runSudo(args: string[]): void {
  const options = { stdio: 'ignore', timeout: TIMEOUT_MS } as const
  execFileSync('/bin/sh', ['-c', '"$@"; exit $?', 'sh', SUDO, ...args], options)
}

function isTimeout(error: unknown): boolean {
  return (error as NodeJS.ErrnoException).code === 'ETIMEDOUT'
}
