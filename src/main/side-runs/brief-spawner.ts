import { messageOf } from '../../shared/result'
import { splitLines } from '../driver/process-spawner'
import type { Variables } from '../driver/types'
import { createEmptyFolder, type SideProcess, startSideProcess } from './side-process'

export interface StreamedStart {
  args: string[]
  /** The prompt. */
  stdin: string
  /** The account's. */
  env?: Variables
  /** Each line of its output that holds anything. */
  onLine(line: string): void
  /** Once, always, also when it couldn't start: then without a code, and with the reason. */
  onClose(code: number | null, stderr: string): void
}

/** Starts a `claude` whose answer is read while it is written. It has no time limit. */
export type BriefSpawner = (start: StreamedStart) => SideProcess

/**
 * All its runs share one empty folder: by it `claude` finds the conversation of an earlier run again.
 * `appEnv` is asked at each start.
 */
export function createBriefSpawner({
  appEnv,
}: {
  appEnv?(): Variables | undefined
} = {}): BriefSpawner {
  const emptyFolder = createEmptyFolder()
  return ({ args, stdin, env, onLine, onClose }) => {
    let cwd: string
    try {
      cwd = emptyFolder()
    } catch (error) {
      setImmediate(onClose, null, messageOf(error))
      return { kill() {} }
    }
    const read = splitLines(line => {
      if (line.trim() !== '') onLine(line)
    })
    const start = { args, stdin, cwd, env: [appEnv?.(), env] }
    return startSideProcess(start, {
      onOutput: read,
      onEnd({ code, stderr, startError }) {
        read('\n')
        onClose(code, startError?.message ?? stderr)
      },
    })
  }
}
