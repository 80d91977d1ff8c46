import type { Post, Slack } from './app.mjs'

export const EDITOR = 'com.example.editor'
export const WORKSHOP = 'T0WORKSHOP'
export const KOBO = 'T0KOBOHOUSE'
export const GENERAL = 'C0GENERAL'
export const ORDERS = 'C0ORDERS'
export const KILN = 'C0KILNROOM'

/** The n-th minute of a day, as the time stamp of a post. */
export const at = (minute: number) => `${1_700_000_000 + minute * 60}.000100`

function posts(count: number, from = 0): Post[] {
  return Array.from({ length: count }, (_, index) => ({
    ts: at(from + index),
    who: index % 2 ? 'Ren' : 'Hana',
    text: `Post ${from + index}`,
  }))
}

/** Two workspaces, of which the first is on screen. */
export function slackWorld(changes: Partial<Slack> = {}): Slack {
  return {
    running: true,
    front: EDITOR,
    switchMs: 2000,
    screen: { workspace: WORKSHOP, conversation: GENERAL, thread: null, at: null },
    workspaces: [
      {
        id: WORKSHOP,
        name: 'Workshop',
        host: 'workshop.slack.com',
        conversations: [
          { id: GENERAL, name: 'general', posts: posts(20) },
          { id: ORDERS, name: 'orders', posts: [{ ...posts(1)[0]!, replies: posts(60, 1) }] },
        ],
      },
      {
        id: KOBO,
        name: 'Kobo',
        host: 'kobo.slack.com',
        conversations: [{ id: KILN, name: 'kiln', posts: posts(3) }],
      },
    ],
    ...changes,
  }
}
