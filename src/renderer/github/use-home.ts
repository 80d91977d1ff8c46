import { useEffect, useState } from 'react'
import { type GithubRepo, repoKeyOf } from '../../shared/github/links'
import { useShownCard } from '../session/use-focused'

/**
 * The repository on GitHub that the session on the screen works in. Null without a session, and until
 * it is known. It is asked each time: a refusal may only mean that `git` was late.
 */
export function useHome(): GithubRepo | null {
  const repoPath = useShownCard()?.repoPath ?? null
  const [home, setHome] = useState<(GithubRepo & { of: string }) | null>(null)
  useEffect(() => {
    if (repoPath === null) return
    let current = true
    window.quorl.githubRef(repoPath).then(
      ref => current && ref.ok && setHome({ owner: ref.owner, repo: ref.repo, of: repoPath }),
      () => {},
    )
    return () => {
      current = false
    }
  }, [repoPath])
  return home?.of === repoPath ? home : null
}

/** GitHub doesn't tell letter case apart in its names. */
export function isSameRepo(one: GithubRepo, other: GithubRepo): boolean {
  return repoKeyOf(one).toLowerCase() === repoKeyOf(other).toLowerCase()
}
