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
