import { expect, test } from 'vitest'
import { t } from '../../shared/i18n'
import { branchRows } from './BranchField'
import { filterBranches } from './match-query'
import { repoRows } from './RepoField'

const repos = ['acme/Shop', 'acme/shop-search', 'taro/notes'].map(label => ({
  label,
  path: `/code/${label}`,
}))

test.each([
  ['', ['acme/Shop', 'acme/shop-search', 'taro/notes']],
  [' \u3000', ['acme/Shop', 'acme/shop-search', 'taro/notes']],
  ['shop', ['acme/Shop', 'acme/shop-search']],
  ['SEARCH  ac', ['acme/shop-search']],
  // Where it lies isn't searched.
  ['code', []],
  [' /volumes/far away ', ['/volumes/far away']],
])('%j finds repositories', (query, labels) => {
  expect(repoRows(repos, query).map(repo => repo.label)).toEqual(labels)
})

test('a typed folder is the same repository with and without its last slash', () => {
  expect(repoRows([], '/volumes/far/ ')).toEqual([{ label: '/volumes/far/', path: '/volumes/far' }])
})

test('a home folder is told as in a shell', () => {
  const row = { label: '~/code/shop/', path: '/Users/taro/code/shop' }
  expect(repoRows(repos, '~/code/shop/', '/Users/taro')).toEqual([row])
})

test('branches are found by the same rule, and the default only while nothing is typed', () => {
  const names = ['release/Tax-2', 'tax', 'main']
  expect(filterBranches(names, 'TAX re')).toEqual(['release/Tax-2'])
  expect(branchRows(names, ' ', 'Default: main')[0]).toEqual({
    label: 'Default: main',
    base: {},
  })
  expect(branchRows(names, 'main', 'Default: main')).toEqual([
    { label: 'main', base: { baseBranch: 'main' } },
  ])
  const unpushed = [{ branch: 'main', commits: 3, isDefault: true }]
  const labels = (query: string) =>
    branchRows(names, query, 'Default: main', { unpushed }).map(row => row.label)
  const local = t.overview.picker.localBase('main', 3)
  expect(labels('')).toEqual(['Default: main', local, ...names])
  expect(labels('main')).toEqual(['main', local])
})

test('the branch of a session is found by its title too, behind those of that name', () => {
  const names = ['vantrel/0102-0900', 'vantrel/0102-1000', 'tax']
  const titles = new Map([['vantrel/0102-1000', 'Add a tax line']])
  expect(branchRows(names, 'tax', 'Default: main', { titles })).toEqual([
    { label: 'tax', base: { baseBranch: 'tax' } },
    {
      label: 'vantrel/0102-1000',
      base: { baseBranch: 'vantrel/0102-1000' },
      session: 'Add a tax line',
    },
  ])
})
