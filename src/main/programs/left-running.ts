import { readlinkSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { sep } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { guardGroup } from './guarded'
import { readProcesses, startedBy } from './process-table'
import { readOutput } from './read-output'

/** A process group that a session left running. */
export interface LeftRunning {
  group: number
  /** As it was typed, more or less. */
  command: string
}

/** Who was asked to end gets this long before it is killed. */
const GRACE_MS = 2000
const SHELL = /^(?:\S*\/)?(?:ba|z|da|fi)?sh\s/

/**
 * What sessions left running in their folders. It has inherited `mark`, a variable with its value, which
 * no program of the user's has. But an editor that a session opened hands it on to all that the user
 * does there. So nothing counts that has a terminal, starts such a program, or belongs to one that works
 * elsewhere.
 */
export async function leftRunning(
  mark: string,
  folders: string[],
  system = systemOf(process.platform),
): Promise<LeftRunning[]> {
  if (folders.length === 0) return []
  const isInside = (place = '') => folders.some(folder => `${place}${sep}`.startsWith(folder + sep))
  const inside = await system.marked(mark, isInside)
  // Mostly there are none, and then this is all.
  const rows = inside.length > 0 ? await readProcesses() : null
  if (!rows) return []
  const found = rows.filter(({ pid }) => inside.includes(pid))
  const groups = [...new Set(found.map(({ group }) => group))]
  const leaders = await system.workplaces(groups)
  return groups.flatMap(group => {
    const members = rows.filter(row => row.group === group)
    const all = members.flatMap(member => [member, ...startedBy(member.pid, rows)])
    if (all.some(({ pid, hasTerminal }) => hasTerminal || pid === process.pid)) return []
    // Its leader may have ended. One that lives, but nobody knows where, may be the user's.
    if (members.some(({ pid }) => pid === group) && !isInside(leaders.get(group))) return []
    const own = found.filter(row => row.group === group)
    const { command } = own.find(row => !SHELL.test(row.command)) ?? own[0]!
    return { group, command }
  })
}

/** Settles once nothing of them runs any more. */
export async function endLeft(left: LeftRunning[]): Promise<void> {
  const signal = (name: NodeJS.Signals | 0) => (one: LeftRunning) => {
    try {
      return process.kill(-one.group, name)
    } catch {
      return false
    }
  }
  // The application may end before they do.
  const releases = left.map(({ group }) => guardGroup(group))
  let rest = left.filter(signal('SIGTERM'))
  for (const until = Date.now() + GRACE_MS; rest.length > 0 && Date.now() < until; ) {
    await pause(50)
    rest = rest.filter(signal(0))
  }
  rest.forEach(signal('SIGKILL'))
  for (const release of releases) release()
}

interface System {
  /** The processes at such a place whose variables hold this one, "NAME=value". */
  marked(variable: string, isThere: (place: string) => boolean): Promise<number[]>
  /** Where each works, as far as that can be told. */
  workplaces(pids: number[]): Promise<Map<number, string>>
}

const LINUX: System = {
  async marked(variable, isThere) {
    const names = await readdir('/proc').catch(() => [])
    const places = await LINUX.workplaces(names.map(Number).filter(Boolean))
    const found = [...places].map(async ([pid, place]) => {
      if (!isThere(place)) return []
      const variables = await readFile(`/proc/${pid}/environ`, 'utf8').catch(() => '')
      return variables.split('\0').includes(variable) ? [pid] : []
    })
    return (await Promise.all(found)).flat()
  },
  async workplaces(pids) {
    const places = new Map<number, string>()
    for (const pid of pids) {
      try {
        // The system answers from memory, faster than any thread is asked.
        places.set(pid, readlinkSync(`/proc/${pid}/cwd`))
      } catch {
        // It is gone, or somebody else's.
      }
    }
    return places
  },
}

const MAC: System = {
  async marked(variable, isThere) {
    // The variables stand behind the command, with blanks in between.
    const text = await printed('ps', ['-A', '-E', '-ww', '-o', 'pid=', '-o', 'command='])
    const lines = text.split('\n').filter(line => `${line} `.includes(` ${variable} `))
    const places = await MAC.workplaces(lines.map(line => Number.parseInt(line, 10)))
    return [...places].filter(([, place]) => isThere(place)).map(([pid]) => pid)
  },
  async workplaces(pids) {
    if (pids.length === 0) return new Map()
    // A line for each process, and one for the folder behind it.
    const text = await printed('lsof', ['-a', '-d', 'cwd', '-p', pids.join(','), '-Fn'])
    const found = text.matchAll(/^p(\d+)\n(?:f.*\n)?n(.*)$/gm)
    return new Map(Array.from(found, ([, pid, place = '']) => [Number(pid), place]))
  },
}

export function systemOf(platform: NodeJS.Platform): System {
  return platform === 'linux' ? LINUX : MAC
}

/** What was printed counts even if one of the processes asked about is gone. */
async function printed(program: string, args: string[]): Promise<string> {
  const limits = { timeoutMs: 5000, maxBytes: 64 * 1024 * 1024 }
  return (await readOutput(program, args, { env: process.env, ...limits })).stdout
}
