import type { LaunchResult, TeamLaunchOptions } from '../../shared/session/launch'
import { useNavigation } from '../navigation/use-navigation'

/** Starts a team and opens its manager, who waits for the first instruction. */
export function useLaunchTeam() {
  const { openWhenListed } = useNavigation()
  return async (repoPath: string, options: TeamLaunchOptions): Promise<LaunchResult> => {
    const launched = await window.quorl.launchTeam(repoPath, options)
    if (launched.ok) openWhenListed(launched.sessionId)
    return launched
  }
}
