import type { RefObject } from 'react'
import { t } from '../../shared/i18n'
import { repoLabel } from '../../shared/repos'
import { RepoField } from '../pick/RepoField'
import type { RepoRef } from '../store/drawers'
import {
  APP_PAGES,
  REPO_PAGES,
  repoPageOf,
  type SettingsPage,
  scopeOf,
} from '../store/settings-pages'
import { useDispatch } from '../store/use-store'
import { textsOf } from './page-texts'
import { Segments } from './Segments'

interface SettingsNavProps {
  page: SettingsPage
  repo: RepoRef | null
  currentEntry: RefObject<HTMLButtonElement | null>
}

/** What the settings are about, and the pages there are of it. */
export function SettingsNav({ page, repo, currentEntry }: SettingsNavProps) {
  const dispatch = useDispatch()
  const scope = scopeOf(page)
  const pages = scope === 'app' ? APP_PAGES : REPO_PAGES.map(one => `repo:${one}` as const)
  const { nav, scope: scopes } = t.settings
  const go = (to: SettingsPage) => dispatch({ type: 'settingsPage', page: to })
  return (
    <nav className="settings-nav" aria-label={nav}>
      <Segments
        label={scopes.label}
        value={scope}
        choices={[
          { value: 'app', text: scopes.app, handle: { 'data-settings-scope': 'app' } },
          { value: 'repo', text: scopes.repo, handle: { 'data-settings-scope': 'repo' } },
        ]}
        onPick={other => other !== scope && go(other === 'app' ? 'general' : 'repo:setup')}
      />
      {scope === 'repo' && <RepoPick repo={repo} />}
      {pages.map(one => {
        const repoPage = repoPageOf(one)
        const handle = repoPage
          ? { 'data-repo-settings-tab': repoPage }
          : { 'data-app-settings-tab': one }
        return (
          <button
            key={one}
            type="button"
            className="settings-entry"
            ref={one === page ? currentEntry : undefined}
            aria-current={one === page ? 'page' : undefined}
            onClick={() => go(one)}
            {...handle}
          >
            {textsOf(one).title}
          </button>
        )
      })}
    </nav>
  )
}

/** Any repository on this Mac: one can be set up before its first session. */
function RepoPick({ repo }: { repo: RepoRef | null }) {
  const dispatch = useDispatch()
  return (
    <div data-settings="repo-pick">
      <RepoField
        value={repo && { label: repo.repo, path: repo.repoPath }}
        initialOpen={repo === null}
        onChange={({ path }) => {
          if (path === repo?.repoPath) return
          dispatch({ type: 'settingsRepo', repo: { repo: repoLabel(path), repoPath: path } })
        }}
      />
    </div>
  )
}
