import type { ReactNode } from 'react'
import { t } from '../../shared/i18n'
import { SYSTEM } from '../platform'
import { type AppPage, type RepoPage, repoPageOf, type SettingsPage } from '../store/settings-pages'

/** What a page is called, and the sentence that says where it counts and from when on. */
export function textsOf(page: SettingsPage): { title: string; note: ReactNode } {
  const { pages, pageNotes } = t.settings
  const repoPage = repoPageOf(page)
  if (repoPage) return repoTextsOf(repoPage)
  const appPage = page as AppPage
  const note = appPage === 'setup' ? t.setup.scope[SYSTEM] : pageNotes[appPage]
  return { title: pages[appPage], note }
}

function repoTextsOf(page: RepoPage): { title: string; note: ReactNode } {
  const { pages, pageNotes, repo } = t.settings
  switch (page) {
    case 'setup':
      return { title: pages.repoSetup, note: repo.setupScope }
    case 'account':
      return { title: pages.account, note: repo.accountScope }
    case 'github': {
      const [before, after] = repo.githubScope
      const note = (
        <>
          {before}
          <code>gh</code>
          {after}
        </>
      )
      return { title: pages.github, note }
    }
    case 'browser':
      return { title: pages.browser, note: repo.browserScope }
    case 'mail':
      return { title: pages.mailAccount, note: t.mail.repoPage.note }
    default:
      return { title: pages[page], note: pageNotes[page] }
  }
}
