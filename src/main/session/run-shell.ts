import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process'
import { messageOf } from '../../shared/result'
import type { ShellResult } from '../../shared/session/events'
import { SHELL_OUTPUT_MAX, SHELL_TIMEOUT_MS, shellOutput } from '../../shared/session/shell-blocks'
import { terminalText } from '../../shared/terminal-text'
import { killGroup } from '../programs/child-process'
import { guarded } from '../programs/guarded'

/** What was written before the end is read by then. */
const DRAIN_MS = 500

interface ShellRunInput {
  command: string
  cwd: string
  env: Record<string, string>
  shell: string
  timeoutMs?: number
}

export interface ShellRun {
  /** Always arrives: a command that can't start has a result too. */
  done: Promise<Omit<ShellResult, 'command'>>
  /** What it has printed so far. */
  output(): string
  kill(): void
}

/**
 * Runs one "!" command. It lasts until its outputs are closed: what it left in the background holds
 * the worktree, so it is part of the run and is killed with it.
 */
export function runShell(input: ShellRunInput): ShellRun {
  const { command, cwd, env, shell, timeoutMs = SHELL_TIMEOUT_MS } = input
  let child: ChildProcess
  try {
    // A command that waits for input reads its end at once.
    const stdio: StdioOptions = ['ignore', 'pipe', 'pipe']
    const start = () => spawn(shell, ['-c', command], { cwd, env, detached: true, stdio })
    child = guarded(start, 'close')
  } catch (error) {
    const done = Promise.resolve(unstarted(messageOf(error)))
    return { done, output: () => '', kill: () => {} }
  }
  const stdout = keepEnd(child.stdout)
  const stderr = keepEnd(child.stderr)
  let timedOut = false
  let killed = false
  const end = () => {
    killGroup(child)
    // A server that left the group lives on and may hold the outputs for ever.
    setTimeout(() => {
      child.stdout?.destroy()
      child.stderr?.destroy()
    }, DRAIN_MS)
  }
  const done = new Promise<Omit<ShellResult, 'command'>>(resolve => {
    const timer = setTimeout(() => {
      timedOut = true
      end()
    }, timeoutMs)
    child.once('error', error => {
      if (child.pid !== undefined) return
      clearTimeout(timer)
      resolve(unstarted(error.message))
    })
    child.once('close', exitCode => {
      clearTimeout(timer)
      resolve({
        stdout: terminalText(stdout.text),
        stderr: terminalText(stderr.text),
        exitCode,
        truncated: stdout.truncated || stderr.truncated,
        timedOut,
        killed,
      })
    })
  })
  return {
    done,
    output: () =>
      shellOutput({ stdout: terminalText(stdout.text), stderr: terminalText(stderr.text) }),
    kill: () => {
      killed = true
      end()
    },
  }
}

function unstarted(stderr: string): Omit<ShellResult, 'command'> {
  return {
    stdout: '',
    stderr,
    exitCode: null,
    truncated: false,
    timedOut: false,
    killed: false,
  }
}

/** The end of an output is where the reason of a failure stands. */
function keepEnd(stream: ChildProcess['stdout']): { text: string; truncated: boolean } {
  const kept = { text: '', truncated: false }
  stream?.setEncoding('utf8').on('data', (chunk: string) => {
    const text = kept.text + chunk
    kept.truncated ||= text.length > SHELL_OUTPUT_MAX
    kept.text = text.slice(-SHELL_OUTPUT_MAX)
  })
  return kept
}
