import { execFile } from 'node:child_process'
import { basename, dirname } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'

/**
 * Ends the checkout that a crashed run of the application left at work. Once its files are taken
 * away it would fail, and on its way out delete whatever then stands at that place.
 */
export async function endCheckoutsOf(worktreePath: string): Promise<void> {
  const place = `/${basename(dirname(worktreePath))}/${basename(worktreePath)} `
  for (const [group, command] of await processes()) {
    if (!/\bgit worktree add /.test(command) || !`${command} `.includes(place)) continue
    for (let tries = 0; tries < 100 && kill(group); tries++) await pause(10)
  }
}

async function processes(): Promise<[group: number, command: string][]> {
  const options = { maxBuffer: 64 * 1024 * 1024 }
  const list = await promisify(execFile)('ps', ['-axww', '-o', 'pgid=,command='], options).catch(
    () => ({ stdout: '' }),
  )
  return list.stdout.split('\n').flatMap(line => {
    const [, group, command] = /^\s*(\d+)\s+(.*)$/.exec(line) ?? []
    return group && command ? [[Number(group), command]] : []
  })
}

/** False once nothing of the group is left. */
function kill(group: number): boolean {
  try {
    return process.kill(-group, 'SIGKILL')
  } catch {
    return false
  }
}
