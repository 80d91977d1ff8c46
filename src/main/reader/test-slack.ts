import {
  openLink,
  pressConversation,
  pressWorkspace,
  type Slack,
  settle,
} from '../../../tools/stand-ins/slack/app.mjs'
import { treeOf } from '../../../tools/stand-ins/slack/screen.mjs'
import { slackWorld } from '../../../tools/stand-ins/slack/world'
import type { ReaderHost } from './app-reader-host'

/** The pretended Slack on a clock that only waiting moves. */
export function testSlack(changes: Partial<Slack> = {}) {
  let time = 1_000_000
  const slack = slackWorld(changes)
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
