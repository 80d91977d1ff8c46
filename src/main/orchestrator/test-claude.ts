import { setTimeout as pause } from 'node:timers/promises'
import type { DriverProcess } from '../driver/types'

/** Shared by all processes of one run of the application. */
export interface ClaudeWorld {
  /** The application was killed: nothing reaches it any more. */
  dead: boolean
  below(count: number): number
  /** An instruction was taken up, in a turn that came to its end. */
  heard(text: string): void
}

/** A `claude` within this process: it answers everything, and ends in any moment. */
export function madeUpClaude(world: ClaudeWorld, args: string[]) {
  const at = args.indexOf('--resume')
  const session_id = at < 0 ? `c-${world.below(1e9)}` : args[at + 1]
  const waiting: string[] = []
  let busy = false
  let gone = false
  let tell: (line: string) => void = () => {}
  let exit: (code: number | null) => void = () => {}
  const write = (line: object) => {
    if (!gone && !world.dead) tell(JSON.stringify({ session_id, ...line }))
  }
  const end = () => {
    if (gone) return
    gone = true
    setTimeout(() => exit(1), world.below(10))
  }
  const work = async () => {
    if (busy) return
    busy = true
    while (waiting.length > 0) {
      await pause(world.below(15))
      const turn = waiting.splice(0, 1)
      write({ type: 'system', subtype: 'init' })
      await pause(world.below(60))
      if (gone || world.dead) return
      // What was said meanwhile belongs to the same turn.
      turn.push(...waiting.splice(0))
      turn.forEach(world.heard)
      write({ type: 'result', subtype: 'success', num_turns: 1 })
    }
    busy = false
  }
  const proc: DriverProcess = {
    ended: () => gone,
    kill: end,
    writeLine(text) {
      const line = JSON.parse(text)
      if (line.type === 'control_request') {
        const response = { subtype: 'success', request_id: line.request_id, response: {} }
        setTimeout(() => write({ type: 'control_response', response }))
      }
      if (gone || line.type !== 'user') return
      const { content } = line.message
      waiting.push(typeof content === 'string' ? content : content[0].text)
      void work()
    },
    onLine: listener => {
      tell = listener
    },
    onExit: listener => {
      exit = listener
    },
  }
  return proc
}
