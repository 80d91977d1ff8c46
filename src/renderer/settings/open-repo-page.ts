import type { RepoRef } from '../store/drawers'
import type { RepoPage } from '../store/settings-pages'
import { useDispatch } from '../store/use-store'

/** Opens the settings at a page of one repository, whatever else the screen shows. */
export function useOpenRepoPage(): (of: RepoRef, page: RepoPage) => void {
  const dispatch = useDispatch()
  return ({ repo, repoPath }, page) =>
    dispatch({
      type: 'drawer',
      drawer: { name: 'settings', page: `repo:${page}`, repo: { repo, repoPath }, follows: false },
    })
}
