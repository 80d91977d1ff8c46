import { t } from '../../shared/i18n'
import type { Layer } from '../../shared/keymap'
import { Modal } from '../modal/Modal'
import { sheetRows } from './sheet-rows'

/** The keys that work on the screen behind it. */
export function Cheatsheet({ layer, onClose }: { layer: Layer; onClose(): void }) {
  return (
    <Modal title={t.keys.cheatsheet} name="cheatsheet" onClose={onClose}>
      <ul className="key-list">
        {sheetRows(layer).map(({ key, hint, label }) => (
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
