import { useStore } from '../store/use-store'
import { GithubViewer } from './GithubViewer'

/** The pull request or issue whose link was pressed. */
export function GithubDrawer() {
  const drawer = useStore(({ drawer }) => (drawer?.name === 'github' ? drawer : null))
  if (!drawer) return null
  const { owner, repo, number, commentId } = drawer.target
  // Another item, or another comment of the same one, is another reading from its beginning.
  return <GithubViewer key={`${owner}/${repo}#${number} ${commentId}`.toLowerCase()} {...drawer} />
}
