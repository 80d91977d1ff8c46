import { t } from '../../../shared/i18n'
import { type ComposerCommand, canStack } from '../../../shared/session/slash-commands'
import { Icon } from '../../icons/Icon'

/** The commands that go first in the message. */
export function CommandChips(props: { chips: ComposerCommand[]; onRemove(name: string): void }) {
  return (
    <div className="composer-chips">
      {props.chips.map(chip => (
        <span
          key={chip.name}
          className={canStack(chip) ? 'composer-chip' : 'composer-chip alone'}
          data-slash-chip={chip.name}
          title={chip.description || undefined}
        >
          <span className="clip">/{chip.name}</span>
          <button
            type="button"
            aria-label={t.chat.removeChip(chip.name)}
            onClick={() => props.onRemove(chip.name)}
          >
            <Icon name="close" size={10} />
          </button>
        </span>
      ))}
    </div>
  )
}

export function ShellChip({ onLeave }: { onLeave(): void }) {
  return (
    <div className="composer-chips">
      <span className="composer-chip shell" data-shell-chip="">
        {t.chat.shell.chip}
        <button type="button" aria-label={t.chat.shell.leave} onClick={onLeave}>
          <Icon name="close" size={10} />
        </button>
      </span>
    </div>
  )
}
