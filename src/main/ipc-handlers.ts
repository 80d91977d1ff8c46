import type { IpcHandlers } from '../shared/api-spec'
import { currentLocale } from '../shared/i18n'
import { neutralHandlers } from './ipc/neutral-handlers'

/** The owners that answer the page's calls. */
export type HandlerDeps = Record<string, never>

/**
 * One function for every call of the page. It only passes on: each names the one owner that
 * answers, and decisions stay with the owner, so that no rule exists twice.
 */
export function buildHandlers(_deps: HandlerDeps): IpcHandlers {
  // A call that is also among the neutral ones doesn't compile here: take it out there.
  const owned: Omit<IpcHandlers, keyof typeof neutralHandlers> = {
    getLocale: currentLocale,
  }
  return { ...neutralHandlers, ...owned }
}
