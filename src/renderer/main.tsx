import './styles/index.css'
import { createRoot } from 'react-dom/client'
import { App } from './App'
import { adoptTheme } from './appearance/appearance'
import { blockStrayDrops } from './dnd/file-drag'
import { warmGlyphs } from './start/glyph-warm'
import { adoptLocale } from './start/locale'
import { ToastProvider } from './toast/Toasts'

const page = document.documentElement
blockStrayDrops(window)

// Nothing is drawn before both are known: no text in another language, no flash of another theme.
await Promise.all([adoptLocale(window.quorl, page), adoptTheme(window.quorl, page)])

createRoot(document.getElementById('root')!).render(
  <ToastProvider>
    <App />
  </ToastProvider>,
)

const { fontSize, fontFamily } = getComputedStyle(document.body)
warmGlyphs(
  `${fontSize} ${fontFamily}`,
  typeof Worker === 'undefined'
    ? null
    : () =>
        new Worker(new URL('./start/glyph-warm.worker.ts', import.meta.url), { type: 'module' }),
)
