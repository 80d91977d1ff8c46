import {
  openLink,
  type Post,
  pressConversation,
  pressWorkspace,
  type Slack,
  settle,
} from '../../../tools/stand-ins/slack/app.mjs'
import { treeOf } from '../../../tools/stand-ins/slack/screen.mjs'
import type { ReaderHost } from './app-reader-host'

export const EDITOR = 'com.example.editor'
export const WORKSHOP = 'T0WORKSHOP'
export const KOBO = 'T0KOBOHOUSE'
export const GENERAL = 'C0GENERAL'
export const ORDERS = 'C0ORDERS'
export const KILN = 'C0KILNROOM'

/** The n-th minute of a day, as the time stamp of a post. */
export const at = (minute: number) => `${1_700_000_000 + minute * 60}.000100`

export function posts(count: number, from = 0): Post[] {
  return Array.from({ length: count }, (_, index) => ({
    ts: at(from + index),
    who: index % 2 ? 'Ren' : 'Hana',
    text: `Post ${from + index}`,
  }))
}

/** The pretended Slack on a clock that only waiting moves. */
export function testSlack(changes: Partial<Slack> = {}) {
  let time = 1_000_000
  const slack: Slack = {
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
  /** What was done to it, in order. */
  const log: string[] = []
  /** Things that happen by themselves. */
  const events: { from: number; run(): void }[] = []
  const now = () => time
  const look = () => {
    for (const event of events.splice(0)) {
      if (event.from <= time) event.run()
      else events.push(event)
    }
    return settle(slack, time)
  }
  const host: ReaderHost = {
    available: () => true,
    trusted: () => true,
    frontmost: () => look().front,
    appState: () => ({ installed: true, running: look().running }),
    readTree: async () => (look().running ? structuredClone(treeOf(slack)) : null),
    async open(url) {
      log.push(url)
      openLink(slack, url, time)
    },
    async select(_, target) {
      log.push(target.kind === 'tab' ? target.label : target.id)
      return target.kind === 'tab'
        ? pressWorkspace(look(), target.label, time)
        : pressConversation(look(), target.id, time)
    },
    activate(id) {
      look().front = id
    },
    askPermission: async () => {},
  }
  return {
    slack,
    host,
    log,
    now,
    wait: async (ms: number) => {
      time += ms
    },
    /** In so many milliseconds. */
    later: (ms: number, run: () => void) => events.push({ from: time + ms, run }),
    look,
  }
}
