import { t } from '../i18n'
import { asList, asRecord } from '../read'
import type { Refusal } from '../result'
import { terminalText } from '../terminal-text'

/** What a new worktree of a repository gets before its session starts to work. */
export interface RepoSetup {
  /** Paths copied from the main clone. */
  files: string[]
  /** Run one after another in the new worktree. */
  commands: string[]
}

export const EMPTY_REPO_SETUP: Readonly<RepoSetup> = { files: [], commands: [] }

/** Any value as a setup: trimmed texts, each once. */
export function normalizeRepoSetup(value: unknown): RepoSetup {
  const { files, commands } = asRecord(value)
  return { files: cleanList(files), commands: cleanList(commands) }
}

export function cleanList(value: unknown): string[] {
  const texts = asList(value).flatMap(item => (typeof item === 'string' ? item.trim() : []))
  return [...new Set(texts)].filter(text => text !== '')
}

export function isEmptyRepoSetup({ files, commands }: RepoSetup): boolean {
  return files.length === 0 && commands.length === 0
}

/** Whether a listed path stays in the repository, by its text alone. */
export function insideRepo(relPath: string): boolean {
  return relPath !== '' && !/^[/~]/.test(relPath) && !relPath.split('/').includes('..')
}

export interface RepoSetupProgress {
  /** From 1, over the files and then the commands. */
  index: number
  total: number
  target: string
  /** Last readable output of the running command. */
  line: string | null
}

/** The card's progress as a step begins, counted from 0. */
export function repoSetupProgress(setup: RepoSetup, step: number): RepoSetupProgress {
  const targets = [...setup.files, ...setup.commands]
  return { index: step + 1, total: targets.length, target: targets[step] ?? '', line: null }
}

/** How one step of a setup ended. */
export type RepoSetupStep =
  | { kind: 'copied' | 'missing' | 'rejected' | 'skippedFile'; path: string }
  /** Git sees it: as a new file, or because it tracks it or something in it. */
  | { kind: 'tracked' | 'inGit' | 'partlyInGit'; path: string }
  | { kind: 'copyFailed'; path: string; reason: string }
  | { kind: 'ran' | 'skipped'; command: string }
  | { kind: 'failed'; command: string; reason: string; output: string[] }

function stepLine(step: RepoSetupStep): string {
  const texts = t.settings.setup
  switch (step.kind) {
    case 'copyFailed':
      return texts.copyFailed(step.path, step.reason)
    case 'ran':
    case 'skipped':
      return texts[step.kind](step.command)
    case 'failed':
      return texts.failed(step.command, step.reason) + outputBlock(step.output)
    default:
      return texts[step.kind](step.path)
  }
}

/** What a finished setup leaves in the conversation, as Markdown; null when there was nothing. */
export function repoSetupNotice(steps: RepoSetupStep[], aborted: boolean): string | null {
  if (steps.length === 0) return null
  const heading = aborted ? t.settings.setup.aborted : t.settings.setup.done
  return [heading, ...steps.map(stepLine)].join('\n')
}

/** The fence is longer than any in the output, which could otherwise close the block. */
export function outputBlock(lines: string[]): string {
  if (lines.length === 0) return ''
  const runs = lines.flatMap(line => line.match(/`+/g) ?? []).map(run => run.length)
  const fence = '`'.repeat(Math.max(2, ...runs) + 1)
  return `\n\n${fence}\n${lines.join('\n')}\n${fence}\n`
}

/**
 * The lines of raw output that say something. `cutHead`: the text is the tail of a longer one, so its
 * first line may begin anywhere.
 */
export function outputLines(text: string, { cutHead = false } = {}): string[] {
  const lines = text.replaceAll('\r\n', '\n').split('\n')
  if (cutHead) {
    const head = lines.shift() ?? ''
    const redrawn = head.indexOf('\r')
    if (redrawn >= 0) lines.unshift(head.slice(redrawn + 1))
  }
  return terminalText(lines.join('\n'))
    .split('\n')
    .map(line => line.trim())
    .filter(line => line !== '')
}

export type RepoSetupDraftResult = { ok: true; setup: RepoSetup; notes: string[] } | Refusal
