import './settings.css'
import { useLayoutEffect, useRef } from 'react'
import { t } from '../../shared/i18n'
import { useAccountLogin } from '../accounts/use-account-login'
import { AppDrawer } from '../drawers/AppDrawer'
import { APP_PAGES } from '../store/settings-pages'
import { useDispatch, useStore } from '../store/use-store'
import { APP_PAGE_BODIES } from './app-pages'

/** All settings, over any screen: their contents at the left, one page beside them. */
export function SettingsDrawer() {
  const wanted = useStore(({ drawer }) => (drawer?.name === 'settings' ? drawer.page : null))
  const hasLid = useStore(state => state.clamshell !== null)
  const dispatch = useDispatch()
  const entry = useRef<HTMLButtonElement>(null)
  const login = useAccountLogin()

  // How the lid's guard stands is half of the first page.
  const pages = APP_PAGES.filter(one => APP_PAGE_BODIES[one] && (one !== 'general' || hasLid))
  const page = pages.find(one => one === wanted) ?? pages[0]
  const Body = page && APP_PAGE_BODIES[page]

  // The wanted page may be listed only now. The focus is on the entry of another one until then.
  // biome-ignore lint/correctness/useExhaustiveDependencies: again for each page
  useLayoutEffect(() => {
    if (document.activeElement?.matches('.settings-entry')) entry.current?.focus()
  }, [page])

  const { title, close, nav, pages: titles, pageNotes } = t.settings
  return (
    <AppDrawer
      name="settings"
      title={title}
      closeLabel={close}
      className="settings"
      initialFocus={entry}
    >
      <div className="settings-body">
        <nav className="settings-nav" aria-label={nav}>
          {pages.map(one => (
            <button
              key={one}
              type="button"
              className="settings-entry"
              ref={one === page ? entry : undefined}
              aria-current={one === page ? 'page' : undefined}
              data-app-settings-tab={one}
              onClick={() => one !== wanted && dispatch({ type: 'settingsPage', page: one })}
            >
              {titles[one]}
            </button>
          ))}
        </nav>
        {page && Body && (
          <section className="settings-page" key={page} data-settings-page={page}>
            <header>
              <h3>{titles[page]}</h3>
              <p className="note">{pageNotes[page]}</p>
            </header>
            <Body login={login} />
          </section>
        )}
      </div>
    </AppDrawer>
  )
}
