import { type GitRunner, quickRunner } from './git-runner'

/**
 * How many commits only these branches hold: nothing else names them once the branches have gone. Null
 * when git can't tell.
 */
export async function countOwnCommits(
  repoPath: string,
  branches: string[],
  run: GitRunner = quickRunner,
): Promise<number | null> {
  if (branches.length === 0) return 0
  const { code, stdout } = await run(
    [
      ...['rev-list', '--count'],
      // One that somebody has deleted holds nothing any more.
      '--ignore-missing',
      ...branches.map(branch => `refs/heads/${branch}`),
      '--not',
      ...branches.map(branch => `--exclude=${branch}`),
      ...['--branches', '--remotes', '--tags'],
    ],
    repoPath,
  )
  return code === 0 ? Number(stdout) : null
}
