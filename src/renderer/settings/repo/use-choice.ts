import { useState } from 'react'
import { t } from '../../../shared/i18n'
import type { ActionResult } from '../../../shared/result'
import type { RepoSetting, RepoSettings } from '../../store/repo-settings'
import { useDispatch, useGetState, useStore } from '../../store/use-store'
import { useToast } from '../../toast/Toasts'
import { saveRepoSetting } from '../repo-settings'

/** As it was read last; undefined until then. */
export function useStored<Name extends RepoSetting>(
  repoPath: string,
  setting: Name,
): RepoSettings['values'][Name] {
  return useStore(({ repoSettings }) =>
    repoSettings?.repoPath === repoPath ? repoSettings.values[setting] : undefined,
  )
}

/** Answers what the page has to show; null when that is no longer its matter. */
export function useSaving(repoPath: string, setting: RepoSetting) {
  const store = { getState: useGetState(), dispatch: useDispatch() }
  const notify = useToast()
  return (saving: Promise<ActionResult>) =>
    saveRepoSetting(repoPath, setting, saving, { store, notify })
}

interface Choice<Stored, Value> {
  stored: Stored
  /** Pressed a moment ago: it is shown until the stored one has been read again. */
  picked: Value | undefined
  error: string | null
  pick(value: Value): void
  forget(): void
}

interface Picked<Value> {
  value: Value
  /** What was stored when it was saved; undefined until then. */
  over?: { stored: unknown }
}

/** A setting that is saved as soon as it is pressed. A refusal takes the press back. */
export function useChoice<Name extends RepoSetting, Value>(
  repoPath: string,
  setting: Name,
  save: (value: Value) => Promise<ActionResult>,
): Choice<RepoSettings['values'][Name], Value> {
  const stored = useStored(repoPath, setting)
  const saved = useSaving(repoPath, setting)
  const getState = useGetState()
  const [press, setPress] = useState<Picked<Value> | null>(null)
  const [error, setError] = useState<string | null>(null)

  const pick = async (value: Value) => {
    const mine = { value }
    setPress(mine)
    setError(null)
    const result = await saved(save(value))
    if (result === null) return
    if (!result.ok) setError(result.reason || t.settings.repo.saveFailed)
    const over = { stored: getState().repoSettings?.values[setting] }
    setPress(latest => (latest !== mine ? latest : result.ok ? { value, over } : null))
  }
  const isNews = press?.over !== undefined && press.over.stored !== stored
  return {
    stored,
    picked: isNews ? undefined : press?.value,
    error,
    pick,
    forget: () => setPress(null),
  }
}
