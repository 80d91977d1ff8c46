import { t } from '../i18n'
import type { ShellResult } from './events'

/** Characters kept of each output of one "!" command; what is kept is its end. */
export const SHELL_OUTPUT_MAX = 30_000

export const SHELL_TIMEOUT_MS = 120_000

type Ending = Pick<ShellResult, 'exitCode' | 'truncated' | 'timedOut' | 'killed' | 'stopped'>

type ShellWords = {
  killed: string
  stopped: string
  timedOut: (sec: number) => string
  exitCode: (code: number | null) => string
  truncated: string
}

/**
 * How a command ended; null for a clean end. The words are the caller's, so that rewording the
 * screen never changes what `claude` is told.
 */
export function shellNote(end: Ending, words: ShellWords = t.chat.shell): string | null {
  if (end.stopped) return words.stopped
  if (end.killed) return words.killed
  if (end.timedOut) return words.timedOut(SHELL_TIMEOUT_MS / 1000)
  const notes = []
  if (end.exitCode !== 0) notes.push(words.exitCode(end.exitCode))
  if (end.truncated) notes.push(words.truncated)
  return notes.length > 0 ? notes.join(' · ') : null
}

/** Both outputs as the conversation shows them. */
export function shellOutput({ stdout, stderr }: Pick<ShellResult, 'stdout' | 'stderr'>): string {
  return [stdout, stderr].filter(Boolean).join('\n')
}

/** The tags are those of `claude`'s own bash mode: it reads them as commands the person ran. */
export function shellBlock(done: ShellResult): string {
  const [stdout, stderr] = [done.stdout, done.stderr].map(withoutEnds)
  const lines = [
    `<bash-input>${done.command}</bash-input>`,
    `<bash-stdout>${stdout}</bash-stdout><bash-stderr>${stderr}</bash-stderr>`,
  ]
  const note = shellNote(done, t.prompt.shell)
  if (note) lines.push(note)
  return lines.join('\n')
}

/** A command may print what strangers wrote. Behind the end of its output that would be the person's words. */
function withoutEnds(output: string): string {
  return output.replaceAll('</bash-', '&lt;/bash-')
}

/** An absolute path is no slash command: its first name is followed by another "/". */
const LEADING_SLASH = /^\/[^\s/]+(?:[ \t]+\/[^\s/]+)*(?=\s|$)/

/** The instruction as `claude` gets it. */
export function withShellContext(text: string, blocks: string[]): string {
  return blocks.length === 0
    ? text
    : withContext(text, [t.prompt.shell.context, ...blocks].join('\n'))
}

/**
 * What the person doesn't read stands behind the slash commands that open an instruction: only those are
 * expanded, and only there.
 */
export function withContext(text: string, context: string): string {
  const commands = LEADING_SLASH.exec(text)?.[0] ?? ''
  return [commands, context, text.slice(commands.length).trim()].filter(Boolean).join('\n\n')
}

/** The full-width form is what an input method types in Japanese mode. */
const TRIGGER = /^[!！]/

/**
 * What stays in the composer when its change opens the shell mode; null when it doesn't. Only an
 * empty box switches, so "!" in front of a written text stays a character.
 */
export function shellEntry(before: string, after: string): string | null {
  return before === '' && TRIGGER.test(after) ? after.slice(1) : null
}
