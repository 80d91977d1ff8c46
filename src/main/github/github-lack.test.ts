import { expect, test } from 'vitest'
import { ghIsMissing } from './gh-runner'
import { githubLack } from './github-lack'

const failing = (message: string) => () => Promise.reject(new Error(message))

/** `gh` works in `here`, and the clone is of `origin`. Of both, GitHub has newer names. */
function clone({ here = 'Me/Shop', readOnly = false, origin = 'me/shop' as string | null } = {}) {
  const names: Record<string, string> = { 'me/shop': 'Me/Shop', 'me/old-shop': 'Me/Shop' }
  return {
    gh: {
      defaultBranch: async (): Promise<string | null> => 'main',
      access: async (_: string, name?: string) => ({
        name: name ? (names[name] ?? name) : here,
        readOnly: name ? false : readOnly,
      }),
    },
    originKeyOf: async () => origin,
    loginShell: { seek: async () => true },
  }
}

test.each<[string, () => Promise<string | null>, string | null]>([
  ['a repository on GitHub', async () => 'main', null],
  ['one that nothing was pushed to', async () => null, 'git push -u origin HEAD'],
  ['a login that may not see it', failing('Could not resolve to a Repository'), 'Repository'],
  ['no network', failing('error connecting to api.github.com'), null],
  ['a GitHub that is too slow', failing('gh: no answer within 60 seconds'), null],
  ['an account out of points', failing('GraphQL: API rate limit already exceeded'), null],
])('%s', async (_, defaultBranch, said) => {
  const { gh, ...rest } = clone()
  const lack = await githubLack('/shop', { ...rest, gh: { ...gh, defaultBranch } })
  expect(lack).toEqual(said === null ? null : expect.stringContaining(said))
})

test.each<[string, Parameters<typeof clone>[0], string | null]>([
  ['a fork of a project of strangers', { here: 'tea/shop', readOnly: true }, 'Me/Shop'],
  ['a fork of the project of one’s own team', { here: 'tea/shop' }, null],
  ['a project that one only reads', { readOnly: true }, null],
  ['a repository that was renamed since', { readOnly: true, origin: 'me/old-shop' }, null],
  ['a clone without an origin', { here: 'tea/shop', readOnly: true, origin: null }, null],
])('the clone is of %s', async (_, place, wayOut) => {
  const lack = await githubLack('/shop', clone(place))
  expect(lack).toEqual(
    wayOut === null ? null : expect.stringMatching(`tea/shop[^]*\ngh repo set-default ${wayOut}$`),
  )
})

test('without gh, GitHub is not asked', async () => {
  const { gh, ...rest } = clone()
  const deps = { ...rest, gh: { ...gh, defaultBranch: failing('asked') } }
  expect(await githubLack('/shop', { ...deps, loginShell: { seek: async () => false } })).toBe(
    ghIsMissing(),
  )
})
