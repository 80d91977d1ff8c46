import { t } from '../../../shared/i18n'
import { MAIL_LEVELS, type MailLevel } from '../../../shared/mail/mail-accounts'

interface LevelSelectProps {
  label: string
  level: MailLevel
  disabled: boolean
  onPick(level: MailLevel): void
  handle: string
}

/** What sessions may do in a mailbox. */
export function LevelSelect({ label, level, disabled, onPick, handle }: LevelSelectProps) {
  return (
    <select
      className="field mail-level"
      aria-label={label}
      value={level}
      disabled={disabled}
      data-mail={handle}
      onChange={event => {
        const picked = MAIL_LEVELS.find(one => one === event.target.value)
        if (picked && picked !== level) onPick(picked)
      }}
    >
      {MAIL_LEVELS.map(one => (
        <option key={one} value={one}>
          {t.mail.levels[one]}
        </option>
      ))}
    </select>
  )
}
