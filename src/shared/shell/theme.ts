export const THEMES = ['vantrel', 'classic', 'paper', 'black'] as const
export type Theme = (typeof THEMES)[number]

const DEFAULT_THEME: Theme = 'vantrel'
const OLD_THEMES: readonly Theme[] = ['vantrel', 'classic']
export const NEXT_THEMES: readonly Theme[] = ['paper', 'black']

export function isTheme(value: unknown): value is Theme {
  return THEMES.includes(value as Theme)
}

/** Every theme from outside passes here: the configuration, a channel, the page's own mark. */
export function toTheme(value: unknown): Theme {
  return isTheme(value) ? value : DEFAULT_THEME
}

/** A misspelt value must not show unfinished screens. */
export function toNextUi(value: unknown): boolean {
  return value === true
}

/** What a layout offers; the first one is its default. */
export function themesFor(nextUi: boolean): readonly Theme[] {
  return nextUi ? NEXT_THEMES : OLD_THEMES
}

/** The theme that is drawn: a choice belonging to the other layout stays stored, but isn't shown. */
export function paintedTheme(choice: Theme, nextUi: boolean): Theme {
  const offered = themesFor(nextUi)
  return offered.includes(choice) ? choice : (offered[0] ?? DEFAULT_THEME)
}
