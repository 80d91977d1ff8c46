import { HAS_CONCIERGE } from '../../../shared/concierge/has-concierge'
import { REPO_PAGES, type RepoPage } from '../../store/settings-pages'

/** A page whose choice changes nothing yet isn't offered. */
const WAITING: Partial<Record<RepoPage, boolean>> = {
  mail: true,
  merge: !HAS_CONCIERGE,
  team: true,
  remote: !HAS_CONCIERGE,
}

export const LISTED_REPO_PAGES = REPO_PAGES.filter(page => !WAITING[page]).map(
  page => `repo:${page}` as const,
)
