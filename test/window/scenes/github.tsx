import { useEffect } from 'react'
import { GithubDrawer } from '../../../src/renderer/github/GithubDrawer'
import { useNavigation } from '../../../src/renderer/navigation/use-navigation'
import { useDispatch } from '../../../src/renderer/store/use-store'
import { WindowRoot } from '../../../src/renderer/WindowRoot'
import type { ChangedFile, GithubView } from '../../../src/shared/github/github-view'
import type { GithubLink } from '../../../src/shared/github/links'
import { makeCard } from '../cards'
import type { Answers } from '../fake-quorl'
import { makeComment, makeIssue, makeLinked, makePr } from '../github'
import type { Scene, Scenes } from '../scene'
import { ShownPage } from '../session-scene'
import { usePresses } from '../use-presses'

interface Opening {
  target?: Partial<GithubLink>
  /** Buttons that are pressed one after the other. */
  press?: string[]
  answers?: Answers
}

const UNWRITTEN = { key: 'acme/shop#131', source: null, headOid: '' }

/** The drawer beside the session whose link was pressed. */
export function githubScene(
  view: GithubView,
  { target, press = [], answers }: Opening = {},
): Scene {
  const { owner, repo, number, kind } = view
  return {
    answers: {
      listSessions: [makeCard({ sessionId: 'shown', title: 'Prices with tax in the cart' })],
      githubRef: { ok: true, owner: 'acme', repo: 'shop' },
      githubView: { ok: true, view },
      openPrShots: { pairs: [], reason: null },
      openPrBrief: { ...UNWRITTEN, state: 'making', brief: {}, error: null },
      openPrAsk: { ...UNWRITTEN, turns: [] },
      ...answers,
    },
    draw: () => (
      <WindowRoot>
        <Opened target={{ owner, repo, number, kind, commentId: null, ...target }} press={press} />
        <ShownPage />
        <GithubDrawer />
      </WindowRoot>
    ),
  }
}

function Opened({ target, press }: { target: GithubLink; press: string[] }) {
  const { openWhenListed } = useNavigation()
  const dispatch = useDispatch()
  // biome-ignore lint/correctness/useExhaustiveDependencies: a scene opens once
  useEffect(() => {
    openWhenListed('shown')
    dispatch({ type: 'readOnGithub', target })
  }, [])
  usePresses(...press)
  return null
}

const INVOICE = makeComment({
  ...{ id: 'discussion_r1', thread: true, path: 'src/invoice/lines.ts', line: 48 },
  body: 'The invoice still prints the gross price for business customers.\n\n```ts\nconst price = order.gross\n```',
  replies: [
    makeComment({
      ...{ id: 'discussion_r2', thread: true, path: 'src/invoice/lines.ts', line: 48 },
      ...{ author: 'hana', body: 'Good catch, see #118.' },
    }),
  ],
})
const BOT = makeComment({
  ...{ id: 'discussion_r3', author: 'review-bot', agent: true, thread: true },
  ...{ path: 'src/cart/tax-rate-of-every-country-we-sell-to.ts', line: 112 },
  body: '**taxRateOf throws** for a country that isn’t in the table; the cart would stay empty\n\n<details><summary>Why</summary>\n\nThere is no rate for `XK`.\n</details>',
})

const COMMENTS = [
  makeComment({ id: 'pullrequestreview-4', author: 'hana', body: '', verdict: 'approved' }),
  INVOICE,
  BOT,
  makeComment({
    ...{ id: 'discussion_r5', thread: true, resolved: true, outdated: true, path: 'a.ts', line: 3 },
    body: '言葉をそろえてください。「税込み」と「税こみ」が混ざっています',
  }),
  makeComment({
    ...{ id: 'issuecomment-6', author: 'coverage', agent: true },
    body: '## Coverage: 93.1 % (+0.2) in 214 files, see [the report](https://x.example) for details of each file',
  }),
]

const ISSUE = makeLinked({
  body: 'The cart should show what they will pay.\n\n- [x] Each line includes the tax\n- [ ] Business customers keep the net price\n- [ ] An order in yen has no digits after the point',
  criteria: [
    { text: 'Each line includes the tax', checked: true, proof: null },
    {
      ...{ text: 'Business customers keep the net price', checked: false },
      proof: 'Business customers go on seeing the `net` price, now in a line of its own',
    },
    { text: 'An order in yen has no digits after the point', checked: false, proof: null },
  ],
  otherPrs: [97, 124],
  comments: [makeComment({ id: 'issuecomment-9', author: 'hana', body: 'Also in the mail?' })],
})

const busy = makePr({
  comments: COMMENTS,
  unresolved: 2,
  issues: [ISSUE, makeLinked({ number: 120, title: '税率を注文ごとに保存する', labels: [] })],
  merge: {
    ...{ kind: 'ci_failed', canMerge: false, polling: false, who: null },
    ...{ failed: ['test (node 22, Europe/Zurich)'], checks: { passed: 11, total: 12 } },
  },
  todo: [
    { kind: 'ci', name: 'test (node 22, Europe/Zurich)' },
    { kind: 'thread', comment: INVOICE },
    { kind: 'thread', comment: BOT },
    { kind: 'criterion', issue: 118, text: 'An order in yen has no digits after the point' },
    { kind: 'conflict' },
  ],
  changesRequestedBy: 'kenji-m',
})

const FILES: ChangedFile[] = [
  {
    ...{ path: 'src/invoice/lines.ts', previousPath: null, status: 'modified' },
    ...{ additions: 2, deletions: 1 },
    patch:
      '@@ -46,4 +46,5 @@ export function lines(order: Order) {\n   const rate = taxRateOf(order.country)\n-  const price = order.gross\n+  const price = order.business ? order.net : order.gross\n+  const tax = price * rate\n   return { price }',
  },
  {
    ...{ path: 'docs/prices/how-prices-are-shown-in-the-cart.md', previousPath: null },
    ...{ status: 'added', additions: 40, deletions: 0, patch: '@@ -0,0 +1 @@\n+# Prices' },
  },
  {
    ...{ path: 'assets/cart.png', previousPath: null, status: 'added' },
    ...{ additions: 0, deletions: 0, patch: null },
  },
]

const onTab = (tab: string) => `[data-github-tab="${tab}"]`

export const scenes: Scenes = {
  todo: githubScene(busy),
  clear: githubScene(makePr({ issues: [ISSUE] }), { press: [onTab('todo')] }),
  summary: githubScene(makePr(), { press: [onTab('summary')] }),
  comments: githubScene(busy, { target: { commentId: 'discussion_r2' } }),
  changes: githubScene(busy, {
    press: [onTab('changes'), '[data-github="file"]'],
    answers: { githubFiles: { ok: true, files: FILES, truncated: true } },
  }),
  wide: githubScene(busy, {
    press: [onTab('changes'), '[data-github="file"]', '[data-github="expand"]'],
    answers: { githubFiles: { ok: true, files: FILES, truncated: false } },
  }),
  linked: githubScene(busy, { target: { number: 118 } }),
  issue: githubScene({ ...makeIssue(), kind: 'issue', comments: COMMENTS.slice(3) }),
  merge: githubScene(makePr(), { press: ['[data-github="merge"]'] }),
  failed: githubScene(makePr(), {
    answers: {
      githubView: {
        ...{ ok: false, notFound: false },
        reason: 'dial tcp: lookup api.github.com: no such host',
      },
    },
  }),
  loading: githubScene(makePr(), { answers: { githubView: () => new Promise(() => {}) } }),
}
