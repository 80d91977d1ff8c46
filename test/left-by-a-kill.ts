import { cpSync } from 'node:fs'

/**
 * Copies what an application leaves on the disk when it is killed in this moment. A file that is still
 * being written may be renamed meanwhile, and nobody reads it afterwards.
 */
export function copyAsKilled(state: string, to: string): void {
  cpSync(state, to, { recursive: true, filter: path => !/\.(?:sock$|tmp\.)/.test(path) })
}
