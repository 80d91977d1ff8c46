import { execFile } from 'node:child_process'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import {
  type BrowserAccount,
  browserEnv,
  browserOf,
  browserShim,
  formatBrowserAccount,
  isWebUrl,
  openPlan,
  openSteps,
  parseBrowserAccount,
  type RepoBrowserStatus,
} from '../../shared/browser'
import { t } from '../../shared/i18n'
import { asText } from '../../shared/read'
import { type ActionResult, messageOf } from '../../shared/result'
import type { OriginReader } from '../git/origin-reader'
import type { RepoKeyStore } from '../stores/repo-key-store'
import { writeWhole } from '../stores/write-whole'
import type { BrowserProbe } from './browser-probe'

export interface BrowserBookDeps extends BrowserProbe {
  /** The choice of each repository, by its origin. */
  repos: RepoKeyStore
  originKeyOf: OriginReader
  /** Opens a link in the system's default browser. Nobody waits for it. */
  openDefault(url: string): void
  /** Tells the user. */
  onFail(text: string, cause?: unknown): void
  shimDir: string
  /** Rejects with what the user can be told. */
  run?(command: string, args: string[]): Promise<unknown>
  writeShim?(file: string, text: string): Promise<unknown>
}

/**
 * Where the links of a repository open: those that the user clicks, and those of the programs that
 * its sessions run. No failure leaves a link unopened, and none keeps a session from starting.
 */
export class BrowserBook {
  /** Each session start would say the same again. Not stored: a restart may. */
  private readonly told = new Set<string>()

  constructor(private readonly deps: BrowserBookDeps) {}

  /** Never fails: without the table every link opens in the default browser. */
  async init(): Promise<void> {
    const { repos, onFail } = this.deps
    await repos
      .load()
      .catch(error => onFail(t.accounts.browser.readFailed(messageOf(error)), error))
  }

  /** A repository without an origin still shows what is installed. */
  async status(repoPath: string): Promise<RepoBrowserStatus> {
    const { originKeyOf, probe, readDefaultBrowser } = this.deps
    const [key, defaultBrowser] = await Promise.all([originKeyOf(repoPath), readDefaultBrowser()])
    return {
      key,
      account: key === null ? null : this.accountFor(key),
      reason: key === null ? t.accounts.browser.noOrigin : null,
      ...probe(),
      defaultBrowser,
    }
  }

  /** Null removes the choice. */
  async setForRepo(repoPath: string, account: BrowserAccount | null): Promise<ActionResult> {
    const { originKeyOf, repos } = this.deps
    const key = await originKeyOf(repoPath)
    if (key === null) return { ok: false, reason: t.accounts.browser.noOrigin }
    const refusal = account && this.reject(account)
    if (refusal) return { ok: false, reason: refusal }
    try {
      await repos.set(key, formatBrowserAccount(account))
    } catch (error) {
      return { ok: false, reason: t.accounts.saveLinkFailed(messageOf(error)) }
    }
    this.forget(key)
    return { ok: true }
  }

  async accountOf(repoPath: string): Promise<BrowserAccount | null> {
    const key = await this.deps.originKeyOf(repoPath)
    return key === null ? null : this.accountFor(key)
  }

  accountFor(key: string): BrowserAccount | null {
    return parseBrowserAccount(this.deps.repos.get(key) ?? '')
  }

  /**
   * Why the account can't be used now. Asked before every use: a browser makes a new, empty profile
   * of a name it doesn't know, and reports success.
   */
  reject({ browser, profile }: BrowserAccount): string | null {
    const texts = t.accounts.browser
    const known = browserOf(browser)
    if (!known) return texts.unknownBrowser(browser)
    const { browsers, profiles } = this.deps.probe()
    if (!browsers.some(({ id }) => id === browser)) return texts.notInstalled(known.label)
    if (profile === null) return null
    if (!known.profiles) return texts.noProfiles(known.label)
    const found = profiles[browser]?.some(({ dir }) => dir === profile)
    return found ? null : texts.noSuchProfile(known.label, profile)
  }

  /** A link that the user clicked. Nothing but web links is handed to the system. */
  async open(url: string, repoPath: string | null): Promise<void> {
    if (!isWebUrl(url)) return
    const { openDefault, onFail, run = nodeRun } = this.deps
    const account = repoPath === null ? null : await this.accountOf(repoPath)
    const refusal = account && this.reject(account)
    if (refusal) {
      openDefault(url)
      return onFail(t.accounts.browser.fellBack(refusal))
    }
    const plan = openPlan(account, url)
    if (!plan) return openDefault(url)
    for (const { command, args, onFail: rule } of openSteps(plan)) {
      try {
        await run(command, args)
      } catch (error) {
        if (rule === 'ignore') continue
        openDefault(url)
        return onFail(t.accounts.browser.openFailed(messageOf(error)))
      }
    }
  }

  /** What a session's `claude` gets, so that the links of its programs open in the same place. */
  async envFor(repoPath: string): Promise<{ BROWSER: string } | undefined> {
    const { originKeyOf, shimDir, writeShim = nodeWriteShim } = this.deps
    const key = await originKeyOf(repoPath)
    const account = key === null ? null : this.accountFor(key)
    const shim = browserShim(account)
    if (key === null || account === null || shim === null) return undefined
    const refusal = this.reject(account)
    if (refusal) return this.giveUp(key, refusal)
    const file = join(shimDir, `${shimName(account)}.sh`)
    const env = browserEnv(file)
    if (!env) return this.giveUp(key, t.accounts.browser.spaceInPath)
    try {
      await writeShim(file, shim)
      return env
    } catch (error) {
      return this.giveUp(key, messageOf(error))
    }
  }

  /** Says it once for each repository. */
  private giveUp(key: string, why: string): undefined {
    const text = t.accounts.browser.envFailed(why)
    const mark = `${key}\0${text}`
    if (this.told.has(mark)) return
    this.told.add(mark)
    this.deps.onFail(text)
  }

  private forget(key: string): void {
    for (const mark of this.told) if (mark.startsWith(`${key}\0`)) this.told.delete(mark)
  }
}

/** A file stands for a destination, not for a repository: a changed choice takes another file. */
function shimName(account: BrowserAccount): string {
  return formatBrowserAccount(account).replace(/[^A-Za-z0-9._-]/g, '-')
}

const OPEN_TIMEOUT_MS = 5000

/** `open` ends as soon as the browser has the link; only its exit status tells of a failure. */
export async function nodeRun(command: string, args: string[]): Promise<void> {
  try {
    await promisify(execFile)(command, args, { timeout: OPEN_TIMEOUT_MS, killSignal: 'SIGKILL' })
  } catch (error) {
    const said = asText((error as { stderr?: unknown }).stderr).trim()
    throw said ? new Error(said) : error
  }
}

/** Programs pass over a file that isn't executable without a word. */
async function nodeWriteShim(file: string, text: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  // Another session's program may be running the file just now.
  await writeWhole(file, text, { mode: 0o755 })
}
