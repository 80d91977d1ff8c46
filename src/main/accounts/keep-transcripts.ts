import { readdir, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { asName, asRecord } from '../../shared/read'
import { JsonFile, listUnder } from '../stores/json-file'
import { defaultConfigDir } from './config-dir'

const LOOK_MS = 3_600_000
const DAY_MS = 24 * LOOK_MS

/**
 * `claude` deletes, at any start of it, every conversation whose file wasn't written for 30 days. A
 * session may rest for longer, also in the trash, so the files of all sessions get a new time: now,
 * and once a day from here on. Answers how to end that.
 */
export async function keepTranscripts(stateDir: string): Promise<() => void> {
  let kept = Date.now()
  await touchTranscripts(stateDir)
  // A timer of a whole day may stand still while the Mac sleeps.
  const timer = setInterval(() => {
    if (Date.now() - kept < DAY_MS) return
    kept = Date.now()
    void touchTranscripts(stateDir)
  }, LOOK_MS).unref()
  return () => clearInterval(timer)
}

async function touchTranscripts(stateDir: string): Promise<void> {
  for (const [configDir, names] of await transcriptNames(stateDir)) {
    await touchIn(join(configDir, 'projects'), names)
  }
}

/** The files to keep, by the folder of the account that each session last ran under. */
async function transcriptNames(stateDir: string): Promise<Map<string, Set<string>>> {
  const rowsOf = async (name: string, key: string) => {
    const found = await new JsonFile(join(stateDir, name)).read()
    return found.kind === 'read' ? listUnder(found.value, key).map(asRecord) : []
  }
  const live = await rowsOf('sessions.json', 'sessions')
  const trashed = await rowsOf('trash.json', 'entries')
  const byFolder = new Map<string, Set<string>>()
  for (const row of [...live, ...trashed.map(({ record }) => asRecord(record))]) {
    const id = asName(row.claudeSessionId)
    if (id === null) continue
    const folder = asName(row.accountDir) ?? defaultConfigDir()
    byFolder.set(folder, (byFolder.get(folder) ?? new Set()).add(`${id}.jsonl`))
  }
  return byFolder
}

/** Looked for by name: whatever `claude` calls the folder of a worktree, an id has one file. */
async function touchIn(projects: string, names: ReadonlySet<string>): Promise<void> {
  const now = new Date()
  for (const folder of await readdir(projects).catch(() => [])) {
    const files = await readdir(join(projects, folder)).catch(() => [])
    for (const name of files.filter(file => names.has(file))) {
      const file = join(projects, folder, name)
      await utimes(file, now, now).catch(error => console.warn(`Could not keep ${file}`, error))
    }
  }
}
