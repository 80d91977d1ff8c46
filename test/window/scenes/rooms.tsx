import { App } from '../../../src/renderer/App'
import type { CardData } from '../../../src/shared/session/card'
import { makeCard, sampleCards } from '../cards'
import type { Scene, Scenes } from '../scene'
import { usePresses } from '../use-presses'
import { sampleBoard } from '../work-board'

// The new layout. The scenes of "overview" show the list of its sessions too, those of "session" an
// open one.

const ROOM = 'button[data-room="team"]'

export const scenes: Scenes = {
  teams: teams(),
  manager: teams('[data-session-id="lead"]'),
  member: teams('[data-session-id="lead"]', '[data-session-id="m4"]'),
  board: teams('[data-session-id="lead"]', '[data-work-board="open"]'),
  day: { layout: 'next', answers: { listSessions: dayCards }, draw: () => <App /> },
  'no-team': { layout: 'next', draw: () => <Pressed selectors={[ROOM]} /> },
}

function teams(...presses: string[]): Scene {
  return {
    layout: 'next',
    answers: { listSessions: () => [...sampleCards(), ...teamCards()], getTeamSideOrder: ['shop'] },
    draw: () => <Pressed selectors={[ROOM, ...presses]} />,
  }
}

function Pressed({ selectors }: { selectors: string[] }) {
  usePresses(...selectors)
  return <App />
}

/** A manager that waits for the user, two teams of one repository, and one without its manager. */
function teamCards(): CardData[] {
  const since = Date.now() - 240_000
  const card = (groupId: string, repo: string, more: Partial<CardData>) =>
    makeCard({
      groupId,
      groupName: `The ${groupId} team`,
      repoPath: `/home/sample/code/acme/${repo}`,
      teamRole: 'member',
      ...more,
    })
  return [
    card('shop', 'shop', {
      sessionId: 'lead',
      teamRole: 'manager',
      title: '返品の画面を新しい設計に移す',
      unseenTurns: 1,
      context: { percent: 41, totalTokens: 82_000, maxTokens: 200_000 },
      workBoard: sampleBoard(),
    }),
    card('shop', 'shop', { sessionId: 'm1', title: '返品の一覧を作る', state: 'running' }),
    card('shop', 'shop', {
      sessionId: 'm2',
      title: 'Refunds are read page by page, and a page that fails is asked for again later',
      state: 'running',
    }),
    card('shop', 'shop', {
      sessionId: 'm3',
      title: '返品を在庫に戻す処理のテスト',
      formatting: true,
    }),
    card('shop', 'shop', {
      sessionId: 'm4',
      title: '返金のお知らせメールの文面',
      ci: {
        pr: 614,
        verdict: 'pending',
        failed: [],
        since,
        checks: ['unit', 'lint', 'types', 'e2e', 'build'].map((name, at) => ({
          name,
          state: at < 3 ? 'success' : 'pending',
        })),
      },
    }),
    card('shop', 'shop', { sessionId: 'm5', title: 'Fixtures for returns of partly paid orders' }),
    card('offline', 'mobile-app', {
      sessionId: 'lead2',
      teamRole: 'manager',
      title: 'Orders without a network',
      state: 'running',
      activity: 'Read queue.ts',
    }),
    card('widgets', 'mobile-app', {
      sessionId: 'lead3',
      teamRole: 'manager',
      title: 'Widgets',
      ci: { pr: 88, verdict: 'pending', failed: [] },
    }),
    card('import', 'importer', {
      sessionId: 'orphan',
      title: 'Broken lines',
      state: 'exited',
      stopReason: { kind: 'exited' },
    }),
    card('docs', 'docs', { sessionId: 'lead5', teamRole: 'manager', title: 'Docs' }),
  ]
}

/** A list by the afternoon: two sessions can't go on without an answer, and many have news. */
function dayCards(): CardData[] {
  const news = { unseenTurns: 1 }
  const cards: Partial<CardData>[] = [
    { title: 'Answer the guests’ mails', doneNote: 'Your mail was sent', ...news },
    { title: 'Search finds archived orders', doneNote: 'Pull request #131 is merged', ...news },
    {
      title: 'Receipts as PDF',
      stopReason: { kind: 'api_error' },
      repoPath: MOBILE,
      ...news,
    },
    { title: '週次レポートの誤字', doneNote: '三か所を直し、#127 に入れました', ...news },
    { title: 'Reply to the tax office', mailSend: 1, state: 'running', activity: 'Read rates.md' },
    { title: 'Which tests are slow?', doneNote: 'Three of them take half the time', ...news },
    { title: '在庫の画面を速くする', state: 'running', activity: 'npm test -- stock' },
    {
      title: 'Round on cents, not on lines',
      ci: { pr: 612, verdict: 'red', failed: ['lint'] },
      ...news,
    },
    { title: 'Icons for the new store', doneNote: 'Nothing left to do', repoPath: MOBILE, ...news },
    {
      title: 'Prices with tax in the cart',
      state: 'waiting_permission',
      awaitingPermission: true,
      question: 'Where should the net price stand for business customers?',
    },
    { title: 'Read the old invoices', doneNote: 'All 214 are read', repoPath: DOCS, ...news },
    { title: '検索の索引を作り直す', doneNote: '作り直しました。八分かかります', ...news },
    { title: 'Move images to the new store', state: 'pending', pendingCount: 1 },
    { title: 'Widgets', doneNote: 'Merged as #127' },
    { title: 'Docs for the import', doneNote: 'Waits for nothing', repoPath: DOCS },
  ]
  return cards.map((card, at) => makeCard({ sessionId: `day-${at}`, elapsedMin: at * 7, ...card }))
}

const MOBILE = '/home/sample/code/acme/mobile-app'
const DOCS = '/home/sample/code/acme/docs'
