import type { LaunchResult, TeamLaunchOptions } from '../../shared/session/launch'

export type LaunchTeam = (repoPath: string, options: TeamLaunchOptions) => Promise<LaunchResult>

/**
 * What starts a team, in both layouts. Sessions can't form one yet: until this is there, nothing offers
 * to start one, and the team room is there only for a team's sessions.
 */
export const launchTeam: LaunchTeam | undefined = undefined
