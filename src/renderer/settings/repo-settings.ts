import { type ActionResult, messageOf } from '../../shared/result'
import { inOrder } from '../bridge/in-order'
import { REPO_SETTINGS, type RepoSetting } from '../store/repo-settings'
import type { Store as WholeStore } from '../store/store'
import type { Notify } from '../toast/Toasts'

type Store = Pick<WholeStore, 'getState' | 'dispatch'>

/** Reads all settings of the repository that the drawer turns to. */
export function loadRepoSettings(repoPath: string, store: Store): void {
  store.dispatch({ type: 'repoSettingsOf', repoPath })
  for (const setting of Object.keys(REPO_SETTINGS) as RepoSetting[]) {
    readRepoSetting(repoPath, setting, store)
  }
}

export function readRepoSetting(repoPath: string, setting: RepoSetting, store: Store): void {
  const answer: Promise<unknown> = window.quorl[REPO_SETTINGS[setting]](repoPath)
  inOrder(`${setting} ${repoPath}`, answer, {
    answered: value =>
      store.dispatch({ type: 'repoSettings', repoPath, values: { [setting]: value } }),
    failed: reason =>
      store.dispatch({ type: 'repoSettings', repoPath, failures: { [setting]: reason } }),
  })
}

/** The newest choice of each setting. */
const choices = new Map<string, Promise<ActionResult>>()

/**
 * Sees a saving through. The page that asked for it shows a refusal, unless it has moved on to
 * another repository or choice by then: the refusal is a toast, and null comes back.
 */
export async function saveRepoSetting(
  repoPath: string,
  setting: RepoSetting,
  saving: Promise<ActionResult>,
  { store, notify }: { store: Store; notify: Notify },
): Promise<ActionResult | null> {
  const key = `${setting} ${repoPath}`
  choices.set(key, saving)
  const result = await saving.catch(
    (error: unknown): ActionResult => ({ ok: false, reason: messageOf(error) }),
  )
  const isNewest = choices.get(key) === saving
  if (isNewest) choices.delete(key)
  if (result.ok) {
    readRepoSetting(repoPath, setting, store)
    if (setting === 'setup' || setting === 'account') store.dispatch({ type: 'settingsSaved' })
  }
  const { drawer, repoSettings } = store.getState()
  if (isNewest && drawer?.name === 'settings' && repoSettings?.repoPath === repoPath) return result
  if (!result.ok) notify('error', result.reason)
  return null
}
