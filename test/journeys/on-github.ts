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
  const ci = [{ name: 'test', conclusion }]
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
