import { t } from '../../shared/i18n'
import { asRecord, parseJson } from '../../shared/read'
import { repoLabel } from '../../shared/repos'
import { type OutputRead, readOutput } from '../programs/read-output'
import { toasts } from '../shell/toast-bus'

const DIRENV_TIMEOUT_MS = 30_000
const MAX_BYTES = 16 * 1024 * 1024

/**
 * `direnv`'s own marks would make the hook of a terminal's shell unload the variables again. The
 * others decide whom `claude` bills, and that is chosen in the application alone.
 */
const DROPPED = /^(?:DIRENV|ANTHROPIC|CLAUDE)_/

export interface Direnv {
  /** The variables of the repository's `.envrc`. Never fails. */
  envFor(repoPath: string): Promise<Record<string, string> | undefined>
}

interface DirenvOptions {
  timeoutMs?: number
  run?: (repoPath: string, timeoutMs: number) => Promise<OutputRead>
  notify?: (text: string) => void
}

export function createDirenv({
  timeoutMs = DIRENV_TIMEOUT_MS,
  run = exportJson,
  notify = text => toasts.show(text),
}: DirenvOptions = {}): Direnv {
  // Every start reads the file again; what fails each time is said once.
  const told = new Map<string, Set<OutputRead['end']>>()
  return {
    async envFor(repoPath) {
      const { end, stdout } = await run(repoPath, timeoutMs)
      if (end === 'done') {
        told.delete(repoPath)
        return parseDirenvExport(stdout)
      }
      const kinds = told.get(repoPath) ?? new Set()
      if (end === 'missing' || kinds.has(end)) return undefined
      told.set(repoPath, kinds.add(end))
      const repo = repoLabel(repoPath)
      const { timeout, failed } = t.session.direnv
      notify(end === 'timeout' ? timeout(repo, timeoutMs / 1000) : failed(repo))
      return undefined
    },
  }
}

/**
 * Runs in the main clone, since a worktree lies outside of it. An application started from a shell
 * with `direnv` would otherwise get only what differs from that shell's folder.
 */
function exportJson(repoPath: string, timeoutMs: number): Promise<OutputRead> {
  const env = Object.fromEntries(
    Object.entries(process.env).filter(([name]) => !name.startsWith('DIRENV_')),
  )
  return readOutput('direnv', ['export', 'json'], {
    cwd: repoPath,
    env,
    timeoutMs,
    maxBytes: MAX_BYTES,
  })
}

export function parseDirenvExport(stdout: string): Record<string, string> | undefined {
  // A variable that `direnv` unsets is null here.
  const kept = Object.entries(asRecord(parseJson(stdout))).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string' && !DROPPED.test(entry[0]),
  )
  return kept.length > 0 ? Object.fromEntries(kept) : undefined
}
