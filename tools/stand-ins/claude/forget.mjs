import { existsSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { configFolder } from './account.mjs'

const KEPT_MS = 30 * 86_400_000

/** At every start, whatever it is for, each conversation goes that wasn't written for a month. */
export function forgetRested() {
  const projects = join(configFolder(), 'projects')
  if (!existsSync(projects)) return
  for (const name of readdirSync(projects, { recursive: true, encoding: 'utf8' })) {
    const file = join(projects, name)
    const found = name.endsWith('.jsonl') && statSync(file, { throwIfNoEntry: false })
    if (found && Date.now() - found.mtimeMs > KEPT_MS) rmSync(file, { force: true })
  }
}
