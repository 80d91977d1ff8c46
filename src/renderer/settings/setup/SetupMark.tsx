import { t } from '../../../shared/i18n'
import type { SetupState } from '../../../shared/shell/setup-items'

const GLYPH: Record<SetupState, string> = { ok: '✓', missing: '×', unknown: '?' }

export function SetupMark({ state, silent = false }: { state: SetupState; silent?: boolean }) {
  const common = { className: 'setup-mark', 'data-mark': state }
  return silent ? (
    <span aria-hidden="true" {...common}>
      {GLYPH[state]}
    </span>
  ) : (
    <span role="img" aria-label={t.setup.marks[state]} {...common}>
      {GLYPH[state]}
    </span>
  )
}
