import { expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import { moveRepoTab, soleRepoTarget, toRepoTabs } from './repo-tabs'

const tabsOf = (repos: string[], order: string[] = []) =>
  toRepoTabs(
    repos.map(repo => makeCard({ repoPath: `/code/${repo}` })),
    order,
  )

test('tabs stand in the user’s order, the others behind them by name', () => {
  const tabs = tabsOf(['c/z', 'a/x', 'b/y', 'a/x'], ['gone/w', 'b/y'])
  expect(tabs.map(({ repo, count }) => [repo, count])).toEqual([
    ['b/y', 1],
    ['a/x', 2],
    ['c/z', 1],
  ])
})

test.each([
  { order: [], from: 'a/x', to: 'c/z', moved: ['b/y', 'c/z', 'a/x'] },
  { order: [], from: 'c/z', to: 'a/x', moved: ['c/z', 'a/x', 'b/y'] },
  { order: ['b/y'], from: 'a/x', to: 'a/x', moved: ['b/y'] },
  { order: ['b/y'], from: 'all', to: 'a/x', moved: ['b/y'] },
  // A repository without a session comes back where it was.
  {
    order: ['a/x', 'gone/w', 'b/y'],
    from: 'c/z',
    to: 'b/y',
    moved: ['a/x', 'gone/w', 'c/z', 'b/y'],
  },
])('$from dropped on $to, with $order saved', ({ order, from, to, moved }) => {
  const tabs = tabsOf(['a/x', 'b/y', 'c/z'], order)
  expect(moveRepoTab(order, tabs, from, to)).toEqual(moved)
})

test('one repository is meant without being chosen; of two, only the chosen one', () => {
  const two = tabsOf(['a/x', 'b/y'])
  expect(soleRepoTarget(two.slice(0, 1), '')?.repo).toBe('a/x')
  expect(soleRepoTarget(two, '')).toBeNull()
  expect(soleRepoTarget(two, 'b/y')?.repo).toBe('b/y')
  expect(soleRepoTarget([], '')).toBeNull()
})
