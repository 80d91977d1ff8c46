import { mock } from 'node:test'
import { setTimeout as pause } from 'node:timers/promises'
import { makeTestRepo } from '../src/main/git/test-repo'
import { openTestHub } from '../src/main/orchestrator/test-hub'
import { readProcesses } from '../src/main/programs/process-table'
import { standIns } from '../tools/stand-ins/for-tests'
import type { CountRow } from './count-row'

const SESSIONS = 8
const TWO_HOURS = 121 * 60_000
/** For what ends to be gone. */
const PATIENCE_MS = 20_000

export const counts: CountRow[] = [
  {
    name: `processes of claude for ${SESSIONS} sessions after two hours of rest`,
    aim: 0,
    count: restingProcesses,
  },
]

/** Without a link to a phone, as in teams, and with nothing else that would end with its process. */
async function restingProcesses(): Promise<number> {
  const its = standIns()
  Object.assign(process.env, its.env)
  its.claude({ turns: [{ steps: [{ say: 'Hi' }] }] })
  const place = makeTestRepo()
  its.github({ repositories: { [place.githubName]: { git: place.origin } } })
  // Those who wait for a process keep the true time.
  mock.timers.enable({ apis: ['setInterval'] })
  const { hub, close } = await openTestHub(place)
  await hub.features.remote.setEnabled(place.repo, false)
  for (let at = 0; at < SESSIONS; at++) {
    const name = `s${at}`
    const launched = await hub.launching.launchSession({ repoPath: place.repo, name })
    if (!launched.ok) throw new Error(launched.reason)
    hub.sending.send(launched.sessionId, 'Hello')
  }
  const all = hub.registry.all()
  while (all.some(({ completedTurns }) => completedTurns === 0)) await pause(50)
  mock.timers.tick(TWO_HOURS)
  const started = new Set(its.recorded('claude').map(({ pid }) => pid))
  const end = Date.now() + PATIENCE_MS
  let left = SESSIONS
  while (left > 0 && Date.now() < end) {
    await pause(200)
    left = (await readProcesses())?.filter(({ pid }) => started.has(pid)).length ?? SESSIONS
  }
  mock.timers.reset()
  await close()
  place.dispose()
  its.dispose()
  return left
}
