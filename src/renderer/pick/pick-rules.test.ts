import { expect, test } from 'vitest'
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

test('branches are found by the same rule, and the default only while nothing is typed', () => {
  const names = ['release/Tax-2', 'tax', 'main']
  expect(filterBranches(names, 'TAX re')).toEqual(['release/Tax-2'])
  expect(branchRows(names, ' ', 'Default: main')[0]).toEqual({
    label: 'Default: main',
    branch: null,
  })
  expect(branchRows(names, 'main', 'Default: main')).toEqual([{ label: 'main', branch: 'main' }])
})
