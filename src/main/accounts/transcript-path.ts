import { join } from 'node:path'

/** Where `claude` keeps a conversation that was held in the folder `cwd`. */
export function transcriptPathOf(configDir: string, cwd: string, claudeSessionId: string): string {
  return join(configDir, 'projects', cwd.replaceAll(/[/.]/g, '-'), `${claudeSessionId}.jsonl`)
}
