import { basename } from 'node:path'
import { commit, git, makeTestRepo } from '../src/main/git/test-repo'
import { buildAiReviewer } from '../src/main/orchestrator/ai-review'
import { openTestHub } from '../src/main/orchestrator/test-hub'
import { standIns } from '../tools/stand-ins/for-tests'
import type { BenchRow } from './row'

/** Real seats read for minutes, so what the rest costs weighs less there. */
const READING_MS = 3000
const RULES = ['api', 'docs', 'names', 'tests'].map(name => ({ name, paths: [], body: 'Keep it.' }))
const FOUND = { findings: [{ body: 'Wrong', path: 'new.txt', line: 1 }] }

export const rows: BenchRow[] = [
  {
    name: 'an AI review with three lenses and four rules, against its slowest seat and the verifier',
    aim: 1.2,
    async prepare() {
      const its = standIns()
      Object.assign(process.env, its.env)
      const steps = [{ wait: READING_MS }]
      its.claude({ sideRuns: [{ steps, text: JSON.stringify({ ...FOUND, keep: [{ id: 1 }] }) }] })
      const place = makeTestRepo()
      const { hub, close } = await openTestHub(place)
      const launched = await hub.launching.launchSession({ repoPath: place.repo })
      if (!launched.ok) throw new Error(launched.reason)
      const session = hub.registry.get(launched.sessionId)!
      const cwd = session.record.worktreePath!
      commit(cwd, { 'new.txt': 'one\n' })
      git(cwd, 'push', '--quiet', 'origin', 'HEAD:refs/heads/work')
      const pullRequests = [{ number: 7, headRefName: 'work', state: 'OPEN', title: '', body: '' }]
      const repositories = {
        [`${basename(place.folder)}/origin`]: { git: place.origin, pullRequests },
      }
      const view = async () => ({ claudeMd: '', rules: RULES })
      Object.assign(hub.deps, { instructions: { premiseOf: async () => '', view } })
      const review = buildAiReviewer(hub)
      const input = { pr: 7, assignment: 'Add a file', spec: null, previous: null }
      const ask = () =>
        hub.deps.engine.reviewPr('Read', { cwd, model: null, timeoutMs: 10 * READING_MS })
      return {
        async ours() {
          // A commit that was reviewed isn't reviewed again.
          its.github({ accounts: [{ user: 'worker', token: 'w', active: true }], repositories })
          const result = await review(session, input, new AbortController().signal)
          if (result.kind !== 'posted') throw new Error(JSON.stringify(result))
        },
        async bare() {
          await ask()
          await ask()
        },
        async dispose() {
          await close()
          place.dispose()
          its.dispose()
        },
      }
    },
  },
]
