import { useState } from 'react'
import { RepoInstructionsPage } from '../../../src/renderer/settings/instructions/RepoInstructionsPage'
import { WindowRoot } from '../../../src/renderer/WindowRoot'
import {
  noOriginView,
  type RepoInstructionsView,
} from '../../../src/shared/instructions/repo-instructions'
import type { Answers } from '../fake-quorl'
import type { Scenes } from '../scene'

const VIEW: RepoInstructionsView = {
  key: 'acme/shop',
  claudeMd: [
    '# How we work',
    '- Run `pnpm test` before you say that something is done\n- One pull request a change. Its title says what people notice',
    'テストは日本語の名前でもよい。迷ったら、使う人の言葉で書く。',
    '## Releases\n\nAsk before a release. The shop is busiest on Fridays, so nothing goes out then.',
  ].join('\n\n'),
  rules: [
    {
      name: 'api',
      paths: ['src/api/**', 'src/shared/requests/**'],
      body: '**Errors are values.** A handler answers `{ ok: false, reason }` and never throws.\n\nThe reason is a sentence that a customer can read.',
    },
    { name: 'prices', paths: [], body: 'Prices are whole cents. Never use a float for them.' },
    {
      name: 'premise',
      paths: [],
      body: 'Small shops sell their own goods here. **They have no time**, so nothing asks for a second step.',
    },
    {
      name: 'translations-of-everything-that-a-customer-can-read-or-hear',
      paths: ['src/texts/**'],
      skipReview: true,
      body: 'Japanese first, then English. 短い文で書き、敬語は「です・ます」だけにする。'.repeat(
        3,
      ),
    },
  ],
  blocked: [],
}

const at = (daysAgo: number) => Date.parse('2026-12-18T09:41:00Z') - daysAgo * 86_400_000

const DIFF = `diff --git a/CLAUDE.md b/CLAUDE.md
index 1..2 100644
--- a/CLAUDE.md
+++ b/CLAUDE.md
@@ -3,4 +3,4 @@ # How we work
 - Run \`pnpm test\` before you say that something is done
-- One pull request a change
+- One pull request a change. Its title says what people notice, in the words that they would use themselves when they told a friend about it
 
 テストは日本語の名前でもよい。迷ったら、使う人の言葉で書く。
diff --git a/rules/money.md b/rules/prices.md
similarity index 100%
rename from rules/money.md
rename to rules/prices.md
`

const answers: Answers = {
  repoInstructions: VIEW,
  repoInstructionsHistory: [
    { rev: '8f3a11c2', at: at(0), message: 'Replaced CLAUDE.md — Prices with tax (3f9a2c71)' },
    {
      rev: '51be09d7',
      at: at(3),
      message:
        'Added the rule "translations-of-everything-that-a-customer-can-read-or-hear" — 検索の索引を作り直す (77ab01c9)',
    },
    { rev: '0c7e4f1a', at: at(3.2), message: 'Tidied up automatically during the migration' },
    { rev: 'b2d95e60', at: at(3.3), message: 'Started keeping history' },
  ],
  repoInstructionsDiff: (_, rev) => (rev === '51be09d7' ? null : DIFF),
}

export const scenes: Scenes = {
  page: { answers, draw: () => <Page /> },
  /** Nothing was written yet, and a folder holds something else. */
  none: {
    answers: {
      repoInstructions: {
        ...noOriginView(),
        key: 'acme/notes',
        blocked: ['/home/sample/.vantrel/worktrees/notes-1a2b3c4d'],
      },
      repoInstructionsHistory: [],
    },
    draw: () => <Page />,
  },
  'no-origin': {
    answers: { repoInstructions: noOriginView(), repoInstructionsHistory: [] },
    draw: () => <Page />,
  },
  unreadable: {
    answers: {
      repoInstructions: () =>
        Promise.reject(new Error('EACCES: permission denied, open CLAUDE.md')),
      repoInstructionsHistory: [],
    },
    draw: () => <Page />,
  },
}

/** As wide as the drawer's page is, with a button that turns it to another repository. */
function Page() {
  const [repo, setRepo] = useState('shop')
  return (
    <WindowRoot>
      <aside className="drawer" style={{ width: 690 }}>
        <div className="drawer-body" style={{ padding: 32 }}>
          <RepoInstructionsPage repoPath={`/home/sample/code/acme/${repo}`} />
          <button type="button" className="btn" data-other="" onClick={() => setRepo('notes')}>
            notes
          </button>
        </div>
      </aside>
    </WindowRoot>
  )
}
