import { readPlan, routerPrompt } from '../../shared/concierge/plan'
import type { ConciergePlan } from '../../shared/concierge/workflow'
import { t } from '../../shared/i18n'
import { userOnlySkills } from '../concierge/user-only-skills'
import type { SessionRuntime } from '../session/runtime'
import type { Orchestrator } from './orchestrator'

/** Has a side run choose the skills for a request. Rejects when its answer can't be read. */
export async function routeConcierge(
  hub: Orchestrator,
  session: SessionRuntime,
  request: string,
  signal?: AbortSignal,
): Promise<ConciergePlan> {
  const { deps, slashCommands } = hub
  const { worktreePath, repoPath } = session.record
  const env = hub.accountEnvOf(session)
  const configDir = env?.CLAUDE_CONFIG_DIR || deps.accounts.defaultConfigDir()
  // The names of skills come from the session's process, and may not have been asked for yet.
  await slashCommands.ready(session)
  const userOnly = await userOnlySkills(configDir, worktreePath ?? repoPath)
  const choices = session.slashCommands
    .filter(({ name }) => session.skillNames.has(name))
    .map(({ name, description }) => ({ name, description, userOnly: userOnly.has(name) }))
  const answer = await deps.engine.routeConcierge(routerPrompt(request, choices), { env, signal })
  const plan = readPlan(answer, choices)
  if (!plan) throw new Error(t.concierge.badPlan)
  return plan
}
