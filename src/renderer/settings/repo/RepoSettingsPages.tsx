import './repo-pages.css'
import { type ComponentType, useEffect, useEffectEvent } from 'react'
import type { RepoPage } from '../../store/settings-pages'
import { useDispatch, useGetState } from '../../store/use-store'
import { RepoInstructionsPage } from '../instructions/RepoInstructionsPage'
import { RepoMailPage } from '../mail/RepoMailPage'
import { loadRepoSettings } from '../repo-settings'
import { AccountPage } from './AccountPage'
import { BrowserPage } from './BrowserPage'
import { GithubPage } from './GithubPage'
import { SetupPage } from './SetupPage'
import { MergePage, RemotePage } from './SwitchPages'
import { TeamLimitPage } from './TeamLimitPage'
import { type RepoPageProps, useRepoPages } from './use-repo-pages'

const BODIES: Record<RepoPage, ComponentType<RepoPageProps>> = {
  setup: SetupPage,
  account: AccountPage,
  github: GithubPage,
  browser: BrowserPage,
  mail: RepoMailPage,
  merge: MergePage,
  team: TeamLimitPage,
  remote: RemotePage,
  instructions: RepoInstructionsPage,
}

interface RepoSettingsPagesProps {
  page: RepoPage
  repoPath: string
}

/** One page of a repository's settings. What was begun on the others waits for their return. */
export function RepoSettingsPages(props: RepoSettingsPagesProps) {
  return <PagesOfOne key={props.repoPath} {...props} />
}

function PagesOfOne({ page, repoPath }: RepoSettingsPagesProps) {
  const store = { getState: useGetState(), dispatch: useDispatch() }
  const read = useEffectEvent(() => loadRepoSettings(repoPath, store))
  useEffect(() => read(), [])
  const pages = useRepoPages(repoPath)
  const Body = BODIES[page]
  return <Body repoPath={repoPath} pages={pages} />
}
