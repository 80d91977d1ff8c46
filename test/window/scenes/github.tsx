import { useEffect } from 'react'
import { GithubDrawer } from '../../../src/renderer/github/GithubDrawer'
import { useNavigation } from '../../../src/renderer/navigation/use-navigation'
import { useDispatch } from '../../../src/renderer/store/use-store'
import { WindowRoot } from '../../../src/renderer/WindowRoot'
import type { GithubView } from '../../../src/shared/github/github-view'
import type { GithubLink } from '../../../src/shared/github/links'
import { makeCard } from '../cards'
import { makePr } from '../github'
import type { Scene, Scenes } from '../scene'
import { ShownPage } from '../session-scene'
import { usePresses } from '../use-presses'

/** The drawer beside the session whose link was pressed. */
export function githubScene(
  view: GithubView,
  { target, press }: { target?: Partial<GithubLink>; press?: string } = {},
): Scene {
  const { owner, repo, number, kind } = view
  return {
    answers: {
      listSessions: [makeCard({ sessionId: 'shown', title: 'Prices with tax in the cart' })],
      githubRef: { ok: true, owner: 'acme', repo: 'shop' },
      githubView: { ok: true, view },
    },
    draw: () => (
      <WindowRoot>
        <Opened target={{ owner, repo, number, kind, commentId: null, ...target }} press={press} />
        <ShownPage />
        <GithubDrawer />
      </WindowRoot>
    ),
  }
}

function Opened({ target, press }: { target: GithubLink; press?: string }) {
  const { openWhenListed } = useNavigation()
  const dispatch = useDispatch()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a scene opens once
  useEffect(() => {
    openWhenListed('shown')
    dispatch({ type: 'readOnGithub', target })
  }, [])
  usePresses(press)
  return null
}

export const scenes: Scenes = {
  summary: githubScene(makePr(), { press: '[data-github-tab="summary"]' }),
}
