import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { readGiven } from '../stores/given-file'

const MAX_SKILL_BYTES = 1024 * 1024

/**
 * Names of the skills whose file says that the model may not invoke them. Of the user's own and the
 * repository's; those of plugins count as callable.
 */
export async function userOnlySkills(configDir: string, cwd: string): Promise<ReadonlySet<string>> {
  const [own, repos] = await Promise.all([
    // The user may keep them elsewhere, behind links.
    userOnlyIn(join(configDir, 'skills')),
    userOnlyIn(join(cwd, '.claude/skills'), cwd),
  ])
  return new Set([...own, ...repos])
}

async function userOnlyIn(folder: string, inside?: string): Promise<string[]> {
  const entries = await readdir(folder).catch(() => [])
  const names = await Promise.all(
    entries.map(async entry => {
      const file = join(folder, entry, 'SKILL.md')
      const text = await readGiven(file, { limit: MAX_SKILL_BYTES, inside }).catch(() => '')
      const head = headOf(text.toString())
      return head.get('disable-model-invocation') === 'true' ? head.get('name') || entry : null
    }),
  )
  return names.filter(name => name !== null)
}

/** The plain values between the two lines that open and close a file's head. */
function headOf(text: string): Map<string, string> {
  const head = /^\uFEFF?---[ \t]*\r?\n([\s\S]*?)\r?\n---/.exec(text)?.[1] ?? ''
  const rows = head.matchAll(/^([\w-]+):(.*)$/gm)
  return new Map([...rows].map(([, key = '', value = '']) => [key, plainValue(value.trim())]))
}

/**
 * Without its quotes, or a comment. A repository brings the file: one pattern for all of that would
 * hold the application up for minutes at a line of blanks.
 */
function plainValue(text: string): string {
  const end = /^["']/.test(text) ? text.indexOf(text[0]!, 1) : -1
  return end > 0 ? text.slice(1, end) : text.replace(/#.*/, '').trimEnd()
}
