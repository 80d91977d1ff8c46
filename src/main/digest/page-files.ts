import { lstat, mkdir, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { CATCHUP_FOLDER, type CatchupEntry, specPathOf } from '../../shared/catchup'
import { t } from '../../shared/i18n'
import { readGiven } from '../stores/given-file'
import { isMissing } from '../stores/json-file'
import { writeWhole } from '../stores/write-whole'
import { headingOf, intentOf } from './page-html'

const MAX_PAGE_BYTES = 16 * 1024 * 1024

/** The local time to the millisecond. Nothing else from outside becomes a path. */
const PAGE_NAME = /^\d{8}T\d{9}\.html$/

export function pageName(now: Date): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const date = `${now.getFullYear()}${two(now.getMonth() + 1)}${two(now.getDate())}`
  const time = `${two(now.getHours())}${two(now.getMinutes())}${two(now.getSeconds())}`
  return `${date}T${time}${String(now.getMilliseconds()).padStart(3, '0')}.html`
}

/** Fails when the worktree has gone, instead of making its folder again. */
export async function savePage(worktreePath: string, file: string, html: string): Promise<void> {
  const folder = join(worktreePath, CATCHUP_FOLDER)
  await mkdir(folder).catch(unlessThere)
  // A repository can bring a link of that name, which would have these files written anywhere.
  if (!(await lstat(folder)).isDirectory()) throw new Error(`${folder} is no folder`)
  // Before the page, which would count as uncommitted work.
  await writeFile(join(folder, '.gitignore'), '*\n', { flag: 'wx' }).catch(unlessThere)
  await writeWhole(join(folder, file), html)
}

/** Null for a page that isn't there, and for what isn't the name of a page. */
export async function readPage(worktreePath: string, file: string): Promise<string | null> {
  if (!PAGE_NAME.test(file)) return null
  try {
    const path = join(worktreePath, specPathOf(file))
    return (await readGiven(path, { limit: MAX_PAGE_BYTES, inside: worktreePath })).toString()
  } catch (error) {
    if (!isMissing(error)) console.warn(`Could not read the page ${file}`, error)
    return null
  }
}

/** The newest first. */
export async function listPages(worktreePath: string): Promise<CatchupEntry[]> {
  const names = await readdir(join(worktreePath, CATCHUP_FOLDER)).catch(() => [])
  const files = names
    .filter(name => PAGE_NAME.test(name))
    .sort()
    .reverse()
  const entries = await Promise.all(
    files.map(async file => {
      const html = await readPage(worktreePath, file)
      if (html === null) return []
      const title = headingOf(html) || t.digest.defaultTitle
      return { file, kind: 'spec' as const, title, intent: intentOf(html) }
    }),
  )
  return entries.flat()
}

function unlessThere(error: NodeJS.ErrnoException): void {
  if (error.code !== 'EEXIST') throw error
}
