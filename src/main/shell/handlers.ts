import type { IpcHandlers } from '../../shared/api-spec'
import { isLocale } from '../../shared/i18n'
import { type AppConfig, readOrder } from '../../shared/shell/config'
import { toNextUi, toTheme } from '../../shared/shell/theme'
import type { OpenConfig } from './config'
import type { UpdateRunner } from './update-runner'

/**
 * The page's calls about its own settings. They answer what is stored now; what the main process
 * itself took from the file at its start stays until the next one.
 */
export function configHandlers(config: OpenConfig) {
  const write = (change: Partial<AppConfig>) => config.persist(() => change)
  return {
    getLocalePreference: () => config.current().locale,
    setLocalePreference: locale => write({ locale: isLocale(locale) ? locale : null }),
    getGithubViewer: () => config.current().githubViewer,
    setGithubViewer: enabled => write({ githubViewer: enabled !== false }),
    getTheme: () => config.current().theme,
    setTheme: theme => write({ theme: toTheme(theme) }),
    getNextUi: () => config.current().nextUi,
    setNextUi: enabled => write({ nextUi: toNextUi(enabled) }),
    getRepoTabOrder: () => config.current().repoTabOrder,
    setRepoTabOrder: order => write({ repoTabOrder: readOrder(order) }),
    getTeamSideOrder: () => config.current().teamSideOrder,
    setTeamSideOrder: order => write({ teamSideOrder: readOrder(order) }),
  } satisfies Partial<IpcHandlers>
}

/** The page's calls about updates. */
export function updateHandlers(updates: UpdateRunner) {
  return {
    getUpdateStatus: () => updates.status(),
    runUpdate: () => updates.run(),
  } satisfies Partial<IpcHandlers>
}
