import { readFileSync, readlinkSync } from 'node:fs'
import { setPace } from '../lib/pace.mjs'

/** Who ends itself does so only by this. */
class Exit extends Error {}
process.exit = code => {
  throw Object.assign(new Exit(), { code: code ?? process.exitCode })
}

/**
 * A process that somebody else answers for. What is done in its name finds its arguments, environment
 * and folder where its own would be, and what that prints is kept for it.
 */
export class Caller {
  out = ''
  err = ''
  code = 0

  /** Linux tells what it was started with. @param {string} pid */
  constructor(pid) {
    const listed = name => readFileSync(`/proc/${pid}/${name}`, 'utf8').split('\0').slice(0, -1)
    // Before them stand the shell and its script.
    this.args = listed('cmdline').slice(2)
    this.env = Object.fromEntries(listed('environ').map(line => line.split(/=(.*)/s, 2)))
    // What is started from here can't be answered before this is.
    delete this.env.STANDIN_DESK
    this.folder = readlinkSync(`/proc/${pid}/cwd`)
  }

  /**
   * Null where it ended with that.
   * @template T
   * @param {() => T} work nothing that waits
   */
  lend(work) {
    process.argv = [process.execPath, '', ...this.args]
    process.env = this.env
    process.exitCode = this.code
    process.stdout.write = text => {
      this.out += text
      return true
    }
    process.stderr.write = text => {
      this.err += text
      return true
    }
    setPace(Number(this.env.STANDIN_PACE || 1))
    try {
      process.chdir(this.folder)
      return work()
    } catch (error) {
      const isOwn = error instanceof Exit
      if (!isOwn) process.stderr.write(`${error.stack}\n`)
      process.exitCode = isOwn ? error.code : 1
      return null
    } finally {
      this.code = Number(process.exitCode)
    }
  }
}
