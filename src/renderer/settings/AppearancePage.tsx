import { useState } from 'react'
import { t } from '../../shared/i18n'
import { paintedTheme, type Theme, themesFor } from '../../shared/shell/theme'
import { applyTheme, currentTheme, isNextUi } from '../appearance/appearance'
import { useNextUiSwitch } from '../appearance/use-next-ui-switch'
import { useStore } from '../store/use-store'
import { Switch } from '../switch/Switch'
import { useToast } from '../toast/Toasts'
import { SettingRow } from './SettingRow'

export function AppearancePage() {
  const nextUi = useStore(state => state.nextUi)
  const texts = t.settings.appearance
  return (
    <div data-appearance="section">
      <Themes offered={themesFor(nextUi)} />
      <p className="note">{nextUi ? texts.themeNoteNext : texts.themeNote}</p>
      <LayoutRow />
    </div>
  )
}

function LayoutRow() {
  const notify = useToast()
  const texts = t.settings.appearance
  const { on, set } = useNextUiSwitch(
    window.quorl,
    document.documentElement,
    () => location.reload(),
    () => notify('error', texts.nextUiFailed),
  )
  return (
    <SettingRow
      id="next-ui"
      name={texts.nextUi}
      note={texts.nextUiNote}
      control={<Switch name={texts.nextUi} bare on={on} onChange={set} data-appearance="next-ui" />}
    />
  )
}

/** The ground, what floats, what is chosen (in the new layout the text), and what runs. */
const SWATCHES: Record<Theme, string[]> = {
  vantrel: ['#17171a', '#26262b', '#8fb8a8', '#72c991'],
  classic: ['#21252b', '#282c34', '#61afef', '#98c379'],
  paper: ['#f8f6f3', '#ffffff', '#1c1a18', '#1e9a57'],
  black: ['#1a1b1e', '#24262a', '#ededf0', '#46d483'],
}

function Themes({ offered }: { offered: readonly Theme[] }) {
  const page = document.documentElement
  const [painted, setPainted] = useState(() => paintedTheme(currentTheme(page), isNextUi(page)))
  const texts = t.settings.appearance
  const choose = (theme: Theme) => {
    applyTheme(page, theme)
    setPainted(theme)
    // When it can't be stored, the main process says so.
    window.quorl.setTheme(theme).catch(() => {})
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row
    <div className="themes" role="group" aria-label={texts.theme} data-appearance="theme">
      {offered.map(theme => (
        <button
          key={theme}
          type="button"
          className="theme"
          aria-pressed={theme === painted}
          data-appearance-theme={theme}
          onClick={() => choose(theme)}
        >
          <span className="theme-swatches" aria-hidden="true">
            {SWATCHES[theme].map(colour => (
              <i key={colour} style={{ background: colour }} />
            ))}
          </span>
          <b>{texts[theme]}</b>
          <span className="note">{texts[`${theme}Note`]}</span>
        </button>
      ))}
    </div>
  )
}
