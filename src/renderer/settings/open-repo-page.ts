import type { RepoRef } from '../store/drawers'
import type { REPO_PAGES } from '../store/settings-pages'
import { useDispatch } from '../store/use-store'

/** Until the drawer shows the pages of a repository, nothing that opens one is drawn. */
const HAS_REPO_PAGES: boolean = false

/** Opens the settings at a page of one repository, whatever else the screen shows. */
export function useOpenRepoPage(
  { repo, repoPath }: RepoRef,
  page: (typeof REPO_PAGES)[number],
): (() => void) | undefined {
  const dispatch = useDispatch()
  if (!HAS_REPO_PAGES) return
  return () =>
    dispatch({
      type: 'drawer',
      drawer: { name: 'settings', page: `repo:${page}`, repo: { repo, repoPath }, follows: false },
    })
}
