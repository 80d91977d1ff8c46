import { expect, test } from 'vitest'
import type { PrView, ViewerComment } from './github-view'
import { closingPrOf, toGithubView } from './to-github-view'

/** As its link called it before it was renamed. */
const HERE = { owner: 'Acme', repo: 'store' }
const repository = { nameWithOwner: 'acme/shop' }
const ALLOWED = {
  viewerPermission: 'WRITE',
  mergeCommitAllowed: true,
  squashMergeAllowed: true,
  rebaseMergeAllowed: false,
}

const prOf = (fields: object, repo: object = ALLOWED) =>
  toGithubView({ ...repo }, { __typename: 'PullRequest', repository, ...fields }, HERE) as PrView

const list = (...nodes: unknown[]) => ({ totalCount: nodes.length, nodes })
const by = (login: string, createdAt: string, anchor = '') => ({
  createdAt,
  body: login,
  url: `https://github.com/acme/shop/pull/1#${anchor}`,
  author: { login, __typename: login === 'bot' ? 'Bot' : 'User' },
})

test('an issue leads to the pull request that closes it', () => {
  const pr = (number: number, state: string, time: string, of: object | null = repository) => ({
    number,
    state,
    createdAt: time,
    repository: of,
    mergedAt: state === 'MERGED' ? time : null,
  })
  const shown = (...prs: unknown[]) =>
    closingPrOf({ repository, closedByPullRequestsReferences: list(...prs) })?.number
  expect(shown(pr(1, 'MERGED', '9'), pr(2, 'OPEN', '1'))).toBe(2)
  expect(shown(pr(1, 'MERGED', '2'), pr(2, 'MERGED', '3'), pr(3, 'CLOSED', '9'))).toBe(2)
  expect(shown(pr(1, 'CLOSED', '3'), pr(2, 'CLOSED', '2'))).toBe(1)
  expect(shown(null, pr(1, 'OPEN', '1', { nameWithOwner: 'acme/other' }))).toBeUndefined()
  expect(shown(pr(1, 'OPEN', '1', null))).toBeUndefined()
})

test('all that was said stands in one line of time', () => {
  const view = prOf({
    comments: { totalCount: 140, nodes: [by('ann', '3', 'issuecomment-1'), { body: 'gone' }] },
    reviews: list(
      { ...by('ben', '3', 'pullrequestreview-1'), state: 'APPROVED', body: '' },
      { ...by('cat', '1'), state: 'COMMENTED', body: ' ' },
    ),
    reviewThreads: list(
      {
        isResolved: false,
        isOutdated: true,
        path: 'a.ts',
        line: null,
        originalLine: 12,
        comments: list(
          by('bot', '2', 'discussion_r7'),
          by('ann', '5', 'discussion_r9'),
          by('ben', '4', 'discussion_r8'),
        ),
      },
      { isResolved: true, path: 'b.ts', comments: list() },
    ),
  })
  const brief = ({ id, author, line }: ViewerComment) => [id, author, line]
  expect(view.comments.map(brief)).toEqual([
    ['', 'ghost', null],
    ['discussion_r7', 'bot', 12],
    ['issuecomment-1', 'ann', null],
    ['pullrequestreview-1', 'ben', null],
  ])
  const thread = view.comments[1]!
  expect(thread).toMatchObject({ agent: true, outdated: true, thread: true, resolved: false })
  expect(thread.replies.map(brief)).toEqual([
    ['discussion_r8', 'ben', 12],
    ['discussion_r9', 'ann', 12],
  ])
  expect(view).toMatchObject({ unresolved: 1, truncated: true })
})

const checks = (state: string | null, ...contexts: object[]) => ({
  commits: list({ commit: { statusCheckRollup: state && { state, contexts: list(...contexts) } } }),
})

test('what is left before merging, and no more for one that is settled', () => {
  const fields = {
    number: 5,
    mergeable: 'CONFLICTING',
    body: 'Adds the `--since` option to the export',
    ...checks(
      'FAILURE',
      { __typename: 'CheckRun', name: 'test', conclusion: 'TIMED_OUT', status: 'COMPLETED' },
      { __typename: 'StatusContext', context: 'deploy', state: 'SUCCESS' },
      { __typename: 'CheckRun', name: 'old', conclusion: 'STALE', status: 'COMPLETED' },
    ),
    closingIssuesReferences: list(
      {
        number: 3,
        repository,
        body: '- [ ] The `--since` option works\n- [x] Ticked by hand\n- [ ] 円には小数を出さない\n```\n- [ ] an example\n```',
        closedByPullRequestsReferences: list(
          ...[7, 3, 7, 5].map(number => ({ number, repository })),
          { number: 8, repository: { nameWithOwner: 'acme/other' } },
        ),
      },
      { number: 4, repository: { nameWithOwner: 'acme/other' }, body: '- [ ] elsewhere' },
    ),
    reviewThreads: list({ isResolved: false, comments: list(by('ann', '1')) }),
  }
  const view = prOf({ ...fields, state: 'OPEN' })
  expect(view.todo).toMatchObject([
    { kind: 'ci', name: 'test' },
    { kind: 'thread', comment: { author: 'ann' } },
    { kind: 'criterion', issue: 3, text: '円には小数を出さない' },
    { kind: 'conflict' },
  ])
  expect(view.issues).toMatchObject([{ number: 3, otherPrs: [3, 7] }])
  expect(view.issues[0]!.criteria.map(({ proof }) => proof !== null)).toEqual([true, false, false])
  expect(view.merge).toMatchObject({ kind: 'conflict', checks: { passed: 1, total: 3 } })
  expect(prOf({ ...fields, state: 'MERGED' }).todo).toEqual([])
  // Among more checks than were read.
  expect(prOf({ state: 'OPEN', ...checks('FAILURE') }).todo).toEqual([{ kind: 'ci', name: '' }])
})

test('a run that a second one took the place of speaks against nothing', () => {
  const run = (conclusion: string, startedAt: string) => ({
    __typename: 'CheckRun',
    name: 'test',
    status: 'COMPLETED',
    conclusion,
    startedAt,
  })
  const runs = [run('CANCELLED', '2026-12-02T09:00:00Z'), run('SUCCESS', '2026-12-02T09:01:00Z')]
  const clean = { state: 'OPEN', mergeable: 'MERGEABLE', mergeStateStatus: 'CLEAN' }
  const view = prOf({ ...clean, ...checks('FAILURE', ...runs) })
  expect(view).toMatchObject({
    todo: [],
    merge: { kind: 'ready', checks: { passed: 1, total: 1 } },
  })
})

test('a check list that is written to hurt is compared with the description in time', () => {
  const lines = Array.from({ length: 8000 }, (_, at) => `abc ${at}`)
  const issue = { number: 3, repository, body: lines.map(line => `- [ ] ${line}`).join('\n') }
  const issues = list(...Array.from({ length: 10 }, () => issue))
  const started = performance.now()
  const view = prOf({ body: lines.join('\n'), closingIssuesReferences: issues })
  expect(performance.now() - started).toBeLessThan(5000)
  expect(view.issues[0]!.criteria[1]!.proof).toBe('abc 10')
})

test('one reason why it can’t be merged, the first that counts', () => {
  const clean = { state: 'OPEN', mergeable: 'MERGEABLE', mergeStateStatus: 'CLEAN' }
  const kind = (fields: object, repo?: object) => prOf({ ...clean, ...fields }, repo).merge.kind
  expect(kind({})).toBe('ready')
  expect(kind({ state: 'MERGED', isDraft: true })).toBe('merged')
  expect(kind(checks('FAILURE'), { ...ALLOWED, viewerPermission: 'READ' })).toBe('no_permission')
  expect(kind({ isDraft: true, mergeable: 'CONFLICTING' })).toBe('draft')
  expect(kind({ mergeStateStatus: 'DIRTY', ...checks('FAILURE') })).toBe('conflict')
  // Right after a push.
  const pushed = prOf({ ...clean, mergeable: 'UNKNOWN', ...checks('PENDING') })
  expect(pushed.merge).toMatchObject({ kind: 'ci_running', compared: false })
  expect(kind({ mergeable: undefined })).toBe('computing')
  expect(kind({ mergeStateStatus: 'BLOCKED' })).toBe('blocked')
  expect(kind({ mergeStateStatus: 'BLOCKED', isMergeQueueEnabled: true })).toBe('queue')
  const queued = { ...clean, isMergeQueueEnabled: true, isInMergeQueue: true }
  expect(prOf(queued).merge).toMatchObject({ kind: 'queued', polling: true })
  expect(kind({ mergeStateStatus: 'BEHIND' }, { viewerPermission: 'ADMIN' })).toBe('behind')
  expect(kind({}, { viewerPermission: 'ADMIN' })).toBe('no_method')

  const asked = { ...clean, reviewDecision: 'CHANGES_REQUESTED' }
  const wants = (who: string, time: string) => ({ ...by(who, time), state: 'CHANGES_REQUESTED' })
  const reviews = list(wants('ann', '2'), wants('ben', '1'))
  expect(prOf({ ...asked, reviews }).merge).toMatchObject({ kind: 'changes_requested', who: 'ann' })
  expect(prOf(asked)).toMatchObject({ merge: { who: null }, changesRequestedBy: null })
  expect(prOf({ ...clean, reviews }).changesRequestedBy).toBeNull()
})
