import { t } from '../../../shared/i18n'

export function Chars({ text }: { text: string }) {
  return (
    <span className="figures" data-instructions-chars="">
      {t.instructions.chars(text.trim().length)}
    </span>
  )
}
