import type { CardData } from '../../../src/shared/session/card'
import { makeCard } from '../cards'
import type { Scene, Scenes } from '../scene'
import { sessionScene } from '../session-scene'

// What only the new layout's page of a session shows. The scenes of "session" show the rest.

export const scenes: Scenes = {
  menu: next({}, '[data-more]'),
  stopped: next({ state: 'exited', stopReason: { kind: 'exited' } }),
  held: next({
    stopReason: { kind: 'rate_limit', resetsAt: null },
    limitResumeAt: 4_102_444_800_000,
  }),
  /** All that one line can be asked to hold. */
  facts: next({
    title: null,
    firstRequest: '検索の索引を作り直して、終わったら知らせてください',
    repo: 'acme/the-shop-for-business-customers-in-europe',
    accountLabel: 'Acme Inc. Engineering',
    formatting: true,
    lastRespondedAt: '2026-12-30T11:05:00.000Z',
    overlap: {
      peers: [{ sessionId: 'other', heading: 'Orders', files: ['a.ts'], conflict: true }],
      base: [],
    },
  }),
}

function next(card: Partial<CardData>, press?: string): Scene {
  const scene = sessionScene(card, {}, { press })
  const stopped = ['s1', 's2'].map(sessionId =>
    makeCard({ sessionId, title: `Translate ${sessionId}`, stopReason: { kind: 'api_error' } }),
  )
  const listed = (scene.answers?.listSessions ?? []) as CardData[]
  return {
    ...scene,
    layout: 'next',
    answers: { ...scene.answers, listSessions: [...listed, ...stopped] },
  }
}
