import { readOutput } from './read-output'

const TIMEOUT_MS = 5000
const MAX_BYTES = 4 * 1024 * 1024

export interface ProcessRow {
  pid: number
  parent: number
  /** The process group, named after its leader. */
  group: number
}

/** All processes of this machine; null when nobody can tell. */
export async function readProcesses(): Promise<ProcessRow[] | null> {
  // On a Mac, what follows an equals sign is a heading up to the end of the argument.
  const columns = ['pid=', 'ppid=', 'pgid='].flatMap(name => ['-o', name])
  const { end, stdout } = await readOutput('ps', ['-A', ...columns], {
    env: process.env,
    timeoutMs: TIMEOUT_MS,
    maxBytes: MAX_BYTES,
  })
  return end === 'done' ? parseProcesses(stdout) : null
}

function parseProcesses(text: string): ProcessRow[] {
  return text.split('\n').flatMap(line => {
    const [pid, parent, group] = line.trim().split(/\s+/).map(Number)
    return pid && parent !== undefined && group ? { pid, parent, group } : []
  })
}

/** All that a process started, and what that started, as long as none in between has ended. */
export function startedBy(pid: number, rows: ProcessRow[]): ProcessRow[] {
  const children = rows.filter(row => row.parent === pid && row.pid !== pid)
  return children.flatMap(child => [child, ...startedBy(child.pid, rows)])
}

/**
 * What would end with a group's leader although it isn't at its service: whoever started it has ended, as
 * the shell of a command that leaves a server running.
 */
export function leftBehind(leader: number, rows: ProcessRow[]): ProcessRow[] {
  const served = new Set(startedBy(leader, rows))
  return rows.filter(row => row.group === leader && row.pid !== leader && !served.has(row))
}
