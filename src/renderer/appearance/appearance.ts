import type { QuorlApi } from '../../shared/api-spec'
import { paintedTheme, type Theme, toTheme } from '../../shared/shell/theme'

// The marks on the page's root element are all that the styles go by.

export function isNextUi(root: HTMLElement): boolean {
  return root.dataset.ui === 'next'
}

export function applyUi(root: HTMLElement, on: boolean): void {
  if (on) root.dataset.ui = 'next'
  else delete root.dataset.ui
}

export function applyTheme(root: HTMLElement, theme: Theme): void {
  root.dataset.theme = paintedTheme(theme, isNextUi(root))
}

export function currentTheme(root: HTMLElement): Theme {
  return toTheme(root.dataset.theme)
}

/** Paints the page before its first drawing. Without an answer it keeps its plain look. */
export async function adoptTheme(
  api: Pick<QuorlApi, 'getTheme' | 'getNextUi'>,
  root: HTMLElement,
): Promise<void> {
  const [theme, nextUi] = await Promise.all([
    api.getTheme().catch(() => null),
    api.getNextUi().catch(() => false),
  ])
  // First, because the layout decides which themes it can draw.
  applyUi(root, nextUi === true)
  if (theme) applyTheme(root, toTheme(theme))
}
