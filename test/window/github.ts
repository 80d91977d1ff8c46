import type {
  IssueView,
  LinkedIssue,
  PrView,
  ViewerComment,
} from '../../src/shared/github/github-view'

export function makeComment(fields: Partial<ViewerComment> = {}): ViewerComment {
  return {
    id: 'issuecomment-1',
    author: 'kenji-m',
    agent: false,
    body: 'Looks good',
    createdAt: '2026-12-29T09:12:00Z',
    path: null,
    line: null,
    outdated: false,
    thread: false,
    resolved: false,
    verdict: null,
    replies: [],
    ...fields,
  }
}

export function makeIssue(fields: Partial<IssueView> = {}): IssueView {
  return {
    owner: 'acme',
    repo: 'shop',
    number: 118,
    title: 'Customers learn the tax only at the till',
    body: 'The cart should show what they will pay.',
    url: 'https://github.com/acme/shop/issues/118',
    author: 'hana',
    state: 'open',
    labels: ['cart', 'good first issue'],
    assignees: ['kenji-m'],
    comments: [],
    truncated: false,
    ...fields,
  }
}

export function makeLinked(fields: Partial<LinkedIssue> = {}): LinkedIssue {
  return { ...makeIssue(), criteria: [], otherPrs: [], ...fields }
}

export function makePr(fields: Partial<PrView> = {}): PrView {
  return {
    kind: 'pr',
    owner: 'acme',
    repo: 'shop',
    number: 131,
    title: 'Show prices with tax in the cart, and keep the net price for business customers',
    body: 'The cart shows gross prices. Closes #118.',
    url: 'https://github.com/acme/shop/pull/131',
    author: 'worker',
    state: 'open',
    isDraft: false,
    headRef: 'vantrel/prices-with-tax',
    isCrossRepository: false,
    headOid: '1234567890abcdef1234567890abcdef12345678',
    baseRef: 'main',
    commits: 3,
    changedFiles: 8,
    additions: 120,
    deletions: 34,
    comments: [],
    unresolved: 0,
    truncated: false,
    merge: {
      kind: 'ready',
      canMerge: true,
      polling: false,
      who: null,
      failed: [],
      checks: { passed: 12, total: 12 },
    },
    methods: ['squash', 'merge', 'rebase'],
    issues: [],
    todo: [],
    changesRequestedBy: null,
    ...fields,
  }
}
