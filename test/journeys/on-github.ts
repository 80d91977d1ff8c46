import type { TestRepo } from '../../src/main/git/test-repo'
import type { Kit } from './kit'

interface Pr {
  number: number
  state?: string
  headRefName: string
  title?: string
  closes?: number[]
  threads?: object[]
  isCrossRepository?: boolean
}

interface Hub {
  repositories: Record<string, { pullRequests: Pr[]; issues: { number: number }[] }>
}

/** The clone's `origin` as a repository on GitHub. `conclusion`: of the checks after each push. */
export function onGithub(
  { standIns }: Kit,
  { origin, githubName: name }: TestRepo,
  conclusion: string[],
) {
  // The workflow starts twice for each push, and the second run cancels the first.
  const ci = [{ name: 'test', conclusion, superseded: true }]
  standIns.github({ repositories: { [name]: { git: origin, ci } } })
  const hub = () => (standIns.hub() as Hub).repositories[name]!
  return {
    prs: () => hub().pullRequests ?? [],
    issues: () => hub().issues ?? [],
    change: (how: (prs: Pr[]) => unknown) =>
      standIns.changeHub((all: Hub) => {
        const repository = all.repositories[name]!
        repository.pullRequests ??= []
        how(repository.pullRequests)
      }),
  }
}
