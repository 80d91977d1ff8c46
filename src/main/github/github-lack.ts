import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { LoginShell } from '../programs/login-shell'
import type { GhClient } from './gh-client'
import { ghIsMissing } from './gh-runner'
import { isLostWay } from './lost-way'

interface Deps {
  gh: Pick<GhClient, 'defaultBranch'>
  loginShell: Pick<LoginShell, 'seek'>
}

/** What the person has to do before `gh` can work for a repository; null when nothing is known. */
export async function githubLack(repoPath: string, { gh, loginShell }: Deps) {
  if (!(await loginShell.seek('gh'))) return ghIsMissing()
  try {
    const branch = await gh.defaultBranch(repoPath)
    return branch === null ? t.accounts.github.nothingPushed('git push -u origin HEAD') : null
  } catch (error) {
    // It is no fault of theirs, and over before the work is done.
    return isLostWay(error) ? null : messageOf(error)
  }
}
