import { existsSync, readdirSync, realpathSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/**
 * The folders below "projects" that can hold the conversations of a working folder. Versions of
 * `claude` name them in two ways; the usual one comes first.
 */
export function projectFolders(cwd: string): [string, string] {
  const place = realPlace(cwd)
  return [place.replaceAll(/[^A-Za-z0-9]/g, '-'), place.replaceAll(/[/.]/g, '-')]
}

/** A process knows its working folder without links. The worktree itself may be gone for now. */
function realPlace(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    const parent = dirname(path)
    return parent === path ? path : join(realPlace(parent), basename(path))
  }
}

/**
 * Where `claude` keeps a conversation that was held in the folder `cwd`, or would keep it. A version
 * may name the folder in yet another way, but the conversation's id is found in no second place.
 */
export function transcriptPathOf(configDir: string, cwd: string, claudeSessionId: string): string {
  const projects = join(configDir, 'projects')
  const pathIn = (folder: string) => join(projects, folder, `${claudeSessionId}.jsonl`)
  const holds = (folder: string) => existsSync(pathIn(folder))
  const expected = projectFolders(cwd)
  return pathIn(expected.find(holds) ?? foldersIn(projects).find(holds) ?? expected[0])
}

function foldersIn(path: string): string[] {
  try {
    return readdirSync(path)
  } catch {
    return []
  }
}
