/** In the order of the drawer's contents. */
export const APP_PAGES = [
  'general',
  'appearance',
  'accounts',
  'mail',
  'style',
  'reader',
  'setup',
] as const

export const REPO_PAGES = [
  'setup',
  'account',
  'github',
  'browser',
  'mail',
  'merge',
  'team',
  'remote',
  'instructions',
] as const

export type AppPage = (typeof APP_PAGES)[number]
export type RepoPage = (typeof REPO_PAGES)[number]
export type SettingsPage = AppPage | `repo:${RepoPage}`

/** Whether a page is about the whole application or about one repository. */
export function scopeOf(page: SettingsPage): 'app' | 'repo' {
  return page.startsWith('repo:') ? 'repo' : 'app'
}

/** The page's name within its repository's settings; null for a page about the application. */
export function repoPageOf(page: SettingsPage): RepoPage | null {
  return REPO_PAGES.find(one => page === `repo:${one}`) ?? null
}
