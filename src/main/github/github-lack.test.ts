import { expect, test } from 'vitest'
import { ghIsMissing } from './gh-runner'
import { githubLack } from './github-lack'

const failing = (message: string) => () => Promise.reject(new Error(message))

test.each<[string, () => Promise<string | null>, string | null]>([
  ['a repository on GitHub', async () => 'main', null],
  ['one that nothing was pushed to', async () => null, 'git push -u origin HEAD'],
  ['a login that may not see it', failing('Could not resolve to a Repository'), 'Repository'],
  ['no network', failing('error connecting to api.github.com'), null],
  ['a GitHub that is too slow', failing('gh: no answer within 60 seconds'), null],
  ['an account out of points', failing('GraphQL: API rate limit already exceeded'), null],
])('%s', async (_, defaultBranch, said) => {
  const lack = await githubLack('/shop', {
    gh: { defaultBranch },
    loginShell: { seek: async () => true },
  })
  expect(lack).toEqual(said === null ? null : expect.stringContaining(said))
})

test('without gh, GitHub is not asked', async () => {
  const gh = { defaultBranch: failing('asked') }
  expect(await githubLack('/shop', { gh, loginShell: { seek: async () => false } })).toBe(
    ghIsMissing(),
  )
})
