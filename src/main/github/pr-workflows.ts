import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

/** Whether GitHub is to run anything for a pull request with the files of this worktree. */
export async function hasPrWorkflow(worktreePath: string): Promise<boolean> {
  const folder = join(worktreePath, '.github', 'workflows')
  const names = await readdir(folder).catch(() => [])
  const texts = names
    .filter(name => /\.ya?ml$/.test(name))
    .map(name => readFile(join(folder, name), 'utf8').catch(() => ''))
  return (await Promise.all(texts)).some(text => /\bpull_request\b/.test(text))
}
