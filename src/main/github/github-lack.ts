import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { OriginReader } from '../git/origin-reader'
import type { LoginShell } from '../programs/login-shell'
import type { GhClient } from './gh-client'
import { ghIsMissing } from './gh-runner'
import { isLostWay } from './lost-way'

interface Deps {
  gh: Pick<GhClient, 'defaultBranch' | 'access'>
  originKeyOf: OriginReader
  loginShell: Pick<LoginShell, 'seek'>
}

/** What the person has to do before `gh` can work for a repository; null when nothing is known. */
export async function githubLack(repoPath: string, deps: Deps): Promise<string | null> {
  const { gh, loginShell } = deps
  if (!(await loginShell.seek('gh'))) return ghIsMissing()
  try {
    const branch = await gh.defaultBranch(repoPath)
    if (branch === null) return t.accounts.github.nothingPushed('git push -u origin HEAD')
    return await strangersProject(repoPath, deps)
  } catch (error) {
    // It is no fault of theirs, and over before the work is done.
    return isLostWay(error) ? null : messageOf(error)
  }
}

/**
 * In the clone of a fork, `gh` works in the project that it was forked from. Whoever only reads there
 * would leave an issue and a pull request with people who know nothing of them.
 */
async function strangersProject(repoPath: string, { gh, originKeyOf }: Deps) {
  const here = await gh.access(repoPath)
  const key = here.readOnly ? await originKeyOf(repoPath) : null
  if (key === null || key === here.name.toLowerCase()) return null
  const { name } = await gh.access(repoPath, key)
  if (name === here.name) return null
  return t.accounts.github.elsewhere(here.name, name, `gh repo set-default ${name}`)
}
