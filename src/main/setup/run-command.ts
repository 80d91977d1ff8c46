import { type ChildProcess, spawn } from 'node:child_process'
import type { Socket } from 'node:net'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { outputLines } from '../../shared/setup/repo-setup'
import type { Variables } from '../driver/types'
import { killGroup } from '../programs/child-process'
import { guarded } from '../programs/guarded'
import { shellKeys } from '../programs/shell-keys'

export interface SetupExecResult {
  code: number
  /** The last thing it said, else how it ended. */
  reason: string
  output: string[]
}

/** Of an output of any length, this many characters are held. */
const OUTPUT_TAIL_CHARS = 16_384
const LAST_LINE_CHARS = 2048
const OUTPUT_LINES = 20
/** How long after its end a command's last output may take to arrive. */
const GRACE_MS = 500

/**
 * Runs one command of a setup and never fails. It isn't run by the user's own shell, whose start
 * files may wait for someone at a terminal.
 */
export function runCommand(
  command: string,
  cwd: string,
  signal: AbortSignal,
  env: Variables | undefined,
  onLine: (line: string) => void,
): Promise<SetupExecResult> {
  return new Promise(resolve => {
    const tail = new OutputTail()
    let child: ChildProcess
    try {
      child = guarded(() =>
        spawn('/bin/sh', ['-c', command], {
          cwd,
          env: { ...shellKeys, ...process.env, ...env },
          detached: true,
          stdio: ['ignore', 'pipe', 'pipe'],
        }),
      )
    } catch (error) {
      resolve({ code: 1, reason: messageOf(error), output: [] })
      return
    }
    // Without free file descriptors there are none.
    const outputs = [child.stdout, child.stderr].filter(it => it) as Socket[]
    const hear = (piece: string) => {
      tail.add(piece)
      const line = tail.lastLine()
      if (line !== undefined) onLine(line)
    }
    for (const output of outputs) output.setEncoding('utf8').on('data', hear)

    const kill = () => killGroup(child)
    signal.addEventListener('abort', kill)
    if (signal.aborted) kill()

    let timer: NodeJS.Timeout | undefined
    const settle = (code: number, end: string) => {
      clearTimeout(timer)
      signal.removeEventListener('abort', kill)
      for (const output of outputs) {
        // What the command left running may go on to write. Without a reader it would be stopped.
        output.off('data', hear).resume()
        output.unref()
      }
      const lines = tail.lines().slice(-OUTPUT_LINES)
      resolve({ code, reason: lines.at(-1) ?? end, output: lines })
    }
    child.once('error', error => settle(1, error.message))
    child.once('exit', (code, by) => {
      const texts = t.session.repoSetup
      const end = () => settle(code ?? 1, by ? texts.signal(by) : texts.exitCode(code ?? 1))
      child.once('close', end)
      // Read once more after the timer: a busy application isn't a silent command.
      timer = setTimeout(() => setImmediate(end), GRACE_MS)
    })
  })
}

/**
 * The end of an output. It is always cleaned as a whole: escapes and redrawn lines straddle the
 * pieces in which it arrives.
 */
class OutputTail {
  private text = ''
  private cut = false

  add(piece: string): void {
    const text = this.text + piece
    this.cut ||= text.length > OUTPUT_TAIL_CHARS
    this.text = text.slice(-OUTPUT_TAIL_CHARS)
  }

  lastLine(): string | undefined {
    const cutHead = this.text.length > LAST_LINE_CHARS
    return outputLines(this.text.slice(-LAST_LINE_CHARS), { cutHead }).at(-1)
  }

  lines(): string[] {
    return outputLines(this.text, { cutHead: this.cut })
  }
}
