import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Names of the skills whose file says that the model may not invoke them. Of the user's own and the
 * repository's; those of plugins count as callable.
 */
export async function userOnlySkills(configDir: string, cwd: string): Promise<ReadonlySet<string>> {
  const folders = [join(configDir, 'skills'), join(cwd, '.claude/skills')]
  const names = await Promise.all(folders.map(userOnlyIn))
  return new Set(names.flat())
}

async function userOnlyIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder).catch(() => [])
  const names = await Promise.all(
    entries.map(async entry => {
      const text = await readFile(join(folder, entry, 'SKILL.md'), 'utf8').catch(() => '')
      const head = headOf(text)
      return head.get('disable-model-invocation') === 'true' ? head.get('name') || entry : null
    }),
  )
  return names.filter(name => name !== null)
}

/** The plain values between the two lines that open and close a file's head. */
function headOf(text: string): Map<string, string> {
  const head = /^\uFEFF?---[ \t]*\r?\n([\s\S]*?)\r?\n---/.exec(text)?.[1] ?? ''
  const rows = head.matchAll(/^([\w-]+):[ \t]*(["']?)(.*?)\2[ \t]*(?:#.*)?\r?$/gm)
  return new Map([...rows].map(([, key = '', , value = '']) => [key, value]))
}
