import '../../../src/renderer/styles/index.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { applyTheme, applyUi } from '../../../src/renderer/appearance/appearance'
import { ToastProvider } from '../../../src/renderer/toast/Toasts'
import { isLocale, setLocale } from '../../../src/shared/i18n'
import { NEXT_THEMES, toTheme } from '../../../src/shared/shell/theme'
import { FakeQuorl } from '../fake-quorl'
import type { Scenes } from '../scene'
import { type FoundScene, Index } from './Index'

declare global {
  interface Window {
    /** For whoever tests a scene from outside. */
    fake: FakeQuorl
  }
}

const files = import.meta.glob<{ scenes: Scenes }>('../scenes/*.tsx')
const wanted = new URLSearchParams(location.search)
const root = createRoot(document.getElementById('root')!)
const path = wanted.get('scene')

if (path === null) {
  const found: FoundScene[] = []
  for (const [file, load] of Object.entries(files)) {
    for (const [name, { layout }] of Object.entries((await load()).scenes)) {
      found.push({ name: `${fileName(file)}/${name}`, layout })
    }
  }
  applyTheme(document.documentElement, 'vantrel')
  flushSync(() => root.render(<Index scenes={found} />))
} else {
  const asked = wanted.get('locale')
  const locale = isLocale(asked) ? asked : 'en'
  const theme = toTheme(wanted.get('theme'))
  const fake = new FakeQuorl({ getLocale: locale, getTheme: theme })
  Object.assign(window, { fake, quorl: fake.api })
  setLocale(locale)
  document.documentElement.lang = locale
  // A theme brings its layout along.
  applyUi(document.documentElement, NEXT_THEMES.includes(theme))
  applyTheme(document.documentElement, theme)

  // Only now: whatever the scene's modules read of the page stands.
  const [folder = '', name = ''] = path.split('/')
  const scene = (await files[`../scenes/${folder}.tsx`]?.())?.scenes[name]
  if (!scene) throw new Error(`There is no scene ${path}`)
  fake.answer(scene.answers ?? {})
  flushSync(() => root.render(<ToastProvider>{scene.draw(fake)}</ToastProvider>))
}
// Tells a test that there is something to see.
document.documentElement.dataset.drawn = ''

function fileName(file: string): string {
  return file.slice(file.lastIndexOf('/') + 1, -'.tsx'.length)
}
