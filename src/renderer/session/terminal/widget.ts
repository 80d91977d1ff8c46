import { FitAddon } from '@xterm/addon-fit'
import { Terminal } from '@xterm/xterm'
import { tabLabel } from '../../../shared/session/tabs'
import { isNextUi } from '../../appearance/appearance'
import { readFontFamily, readMinContrast, readTheme, themeKey } from './colours'

/** As much as the main process keeps, so that a screen is as long after a return as before. */
const SCROLLBACK = 3000

export interface Widget {
  terminal: Terminal
  /** Gives it as many columns and rows as the element has room for. */
  fit(): void
  dispose(): void
}

/** A terminal in an element, with the page's font and colours. */
export function openWidget(element: HTMLElement): Widget {
  const root = document.documentElement
  Terminal.strings.promptLabel = tabLabel('terminal')
  const terminal = new Terminal({
    fontFamily: readFontFamily(root),
    fontSize: 12,
    scrollback: SCROLLBACK,
    cursorBlink: true,
    allowProposedApi: true,
    linkHandler: { activate: (_event, href) => followLink(element, href) },
  })
  const stop = takeColours(terminal, element, root)
  // ⌘ belongs to the window, but of ⌘⌫ the terminal would take the ⌫.
  terminal.attachCustomKeyEventHandler(event => !(event.metaKey && event.key === 'Backspace'))
  const fit = new FitAddon()
  terminal.loadAddon(fit)
  terminal.open(element)
  fit.fit()
  return {
    terminal,
    fit: () => fit.fit(),
    dispose() {
      stop()
      terminal.dispose()
    },
  }
}

/** The window takes the clicks on links; the terminal's own way opens an empty window first. */
function followLink(element: HTMLElement, href: string): void {
  const link = document.createElement('a')
  link.href = href
  element.append(link)
  link.click()
  link.remove()
}

/** In the old layout an open terminal keeps its colours until it is opened again. */
function takeColours(terminal: Terminal, element: HTMLElement, root: HTMLElement): () => void {
  let painted = ''
  const paint = () => {
    painted = themeKey(root)
    const theme = readTheme(root)
    terminal.options.theme = theme
    terminal.options.minimumContrastRatio = readMinContrast(root)
    // Around the rows, which don't fill it to the last pixel.
    element.style.background = theme.background
  }
  paint()
  const observer = new MutationObserver(() => {
    if (isNextUi(root) && themeKey(root) !== painted) paint()
  })
  observer.observe(root, { attributeFilter: ['data-theme', 'data-ui'] })
  return () => observer.disconnect()
}
