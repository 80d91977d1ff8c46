import { t } from '../../shared/i18n'
import { isTrashBundle } from '../../shared/trash'
import { useStore } from '../store/use-store'

/** What sessions may do, said before the first one of a repository starts. */
export function NewRepoNote({ repoPath }: { repoPath: string }) {
  const isNew = useStore(({ cards, trash }) => {
    if (!cards || !trash) return false
    const trashed = trash.items.flatMap(item => (isTrashBundle(item) ? item.members : item))
    return ![...cards, ...trashed].some(known => known.repoPath === repoPath)
  })
  if (!isNew) return null
  return (
    <p className="note" data-picker-new-repo="">
      {t.overview.picker.newRepo}
    </p>
  )
}
