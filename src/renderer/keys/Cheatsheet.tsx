import { t } from '../../shared/i18n'
import type { Command, Layer } from '../../shared/keymap'
import { Modal } from '../modal/Modal'
import { shownCard } from '../store/shown-card'
import { useStore } from '../store/use-store'
import { sheetRows } from './sheet-rows'

/** The keys that work on the screen behind it. */
export function Cheatsheet({ layer, onClose }: { layer: Layer; onClose(): void }) {
  const leads = useStore(state => shownCard(state)?.teamRole === 'manager')
  const idle: Command[] = leads ? [] : ['workBoard']
  return (
    <Modal title={t.keys.cheatsheet} name="cheatsheet" onClose={onClose}>
      <ul className="key-list">
        {sheetRows(layer, idle).map(({ key, hint, label }) => (
          <li key={key} data-key={key}>
            <kbd>{hint}</kbd>
            <span>{label}</span>
          </li>
        ))}
      </ul>
      {(layer === 'focus' || layer === 'inside') && <p className="note">{t.keys.footFocus}</p>}
    </Modal>
  )
}
