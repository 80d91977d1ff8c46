import { REPO_PAGES, type RepoPage } from '../../store/settings-pages'

/** A page whose choice changes nothing yet isn't offered. */
const WAITING: Partial<Record<RepoPage, boolean>> = {
  team: true,
}

export const LISTED_REPO_PAGES = REPO_PAGES.filter(page => !WAITING[page]).map(
  page => `repo:${page}` as const,
)
