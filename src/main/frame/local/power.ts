import { type ChildProcess, spawn } from 'node:child_process'

/** Each blocker is a program of the system that ends with us. */
const pid = String(process.pid)
const INHIBITOR: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ['/usr/bin/caffeinate', '-i', '-w', pid],
  linux: [
    'systemd-inhibit',
    '--what=idle:sleep',
    '--who=Vantrel',
    '--why=Sessions are working',
    'tail',
    `--pid=${pid}`,
    '-f',
    '/dev/null',
  ],
}

export class PowerBlockers {
  private readonly running = new Map<number, ChildProcess | null>()
  private last = 0

  start(): number {
    const [program, ...args] = INHIBITOR[process.platform] ?? []
    const child = program ? spawn(program, args, { stdio: 'ignore' }) : null
    // A machine without the program has no idle sleep to keep off, or can't be asked.
    child?.on('error', () => {})
    child?.unref()
    this.last += 1
    this.running.set(this.last, child)
    return this.last
  }

  stop(id: number): void {
    const child = this.running.get(id)
    // Node.js would signal our own group in place of one that hasn't started.
    if (child?.pid) child.kill()
    this.running.delete(id)
  }

  stopAll(): void {
    for (const id of [...this.running.keys()]) this.stop(id)
  }
}
