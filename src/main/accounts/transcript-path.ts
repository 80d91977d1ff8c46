import { existsSync } from 'node:fs'
import { join } from 'node:path'

/**
 * The folders below "projects" that can hold the conversations of a working folder. Versions of
 * `claude` name them in two ways; the usual one comes first.
 */
export function projectFolders(cwd: string): [string, string] {
  return [cwd.replaceAll(/[^A-Za-z0-9]/g, '-'), cwd.replaceAll(/[/.]/g, '-')]
}

/** Where `claude` keeps a conversation that was held in the folder `cwd`, or would keep it. */
export function transcriptPathOf(configDir: string, cwd: string, claudeSessionId: string): string {
  const [usual, other] = projectFolders(cwd).map(folder =>
    join(configDir, 'projects', folder, `${claudeSessionId}.jsonl`),
  ) as [string, string]
  return !existsSync(usual) && existsSync(other) ? other : usual
}
