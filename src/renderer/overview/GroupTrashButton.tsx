import { t } from '../../shared/i18n'
import { type TrashedGroup, useGroupTrash } from '../groups/use-group-trash'
import { Icon } from '../icons/Icon'

export function GroupTrashButton(group: TrashedGroup) {
  const { open, dialog } = useGroupTrash(group)
  return (
    <>
      <button
        type="button"
        className="btn quiet small"
        data-group="trash"
        disabled={group.cards.every(card => card.removing)}
        onClick={open}
      >
        <Icon name="trash" size={14} /> {t.overview.trashGroup.open}
      </button>
      {dialog}
    </>
  )
}
