import { useState } from 'react'
import { t } from '../../shared/i18n'
import { GroupNameModal } from '../groups/GroupNameModal'
import { Icon } from '../icons/Icon'
import type { OverviewFolder } from '../store/overview-rows'
import { useDispatch } from '../store/use-store'
import { GroupTrashButton } from './GroupTrashButton'

/** Stands over an open group, in place of the repository tabs. */
export function FolderHead({ folder }: { folder: OverviewFolder }) {
  const { key, name, cards, team } = folder
  const [renaming, setRenaming] = useState(false)
  const dispatch = useDispatch()
  return (
    <div className="folder-head" data-folder-open={name}>
      <button
        type="button"
        className="btn quiet small"
        onClick={() => dispatch({ type: 'openFolder', key: null })}
      >
        {t.overview.backToAll}
      </button>
      <Icon name="folder" />
      <button
        type="button"
        className="folder-rename"
        title={`${name}\n${t.overview.renameGroupHint}`}
        onClick={() => setRenaming(true)}
      >
        <b className="clip">{name}</b>
        <Icon name="pencil" size={12} />
      </button>
      <span className="muted figures">{t.overview.sessions(cards.length)}</span>
      <GroupTrashButton groupId={key} name={name} cards={cards} team={team} />
      {renaming && (
        <GroupNameModal
          title={t.overview.groupNameRename}
          submitLabel={t.overview.groupRename}
          initialName={name}
          onSubmit={to => window.quorl.renameGroup(key, to)}
          onClose={() => setRenaming(false)}
        />
      )}
    </div>
  )
}
