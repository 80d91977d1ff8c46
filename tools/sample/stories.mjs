import { readdirSync } from 'node:fs'

/**
 * What the sample's sessions were told and what `claude` makes of it. Each feature has a file in
 * `stories` with its `STORIES` in both languages. It may also export `prepare`, which adds to the
 * world before the application starts, `before`, which goes ahead of the first session, and `after`,
 * which goes on once they are there.
 * @typedef {object} Story
 * @property {string} [title]
 * @property {string} repo the folder's name
 * @property {string} ask the first instruction, or the first held note
 * @property {string[]} [held] further notes, for a session that wasn't started yet
 * @property {object[]} [steps] of the stand-in for `claude`
 * @property {string} [ends] the state in which it can be shown
 * @property {string} [group]
 * @property {boolean} [autopilot] the Autopilot carries it on while it is looked at
 * @property {'working' | 'paused'} [phase] how far its run has to be to be shown
 *
 * @typedef {object} Feature
 * @property {Record<'en' | 'ja', Story[]>} [STORIES]
 * @property {(world: { home: string, state: string, github: any, slack: object }) => void} [prepare]
 * @property {(calls: any) => Promise<unknown>} [before]
 * @property {{ if: object, steps: object[] }[]} [TURNS] what `claude` does in sessions that no story tells of
 * @property {(calls: any) => Promise<unknown>} [beside] makes sessions while the stories are lived
 * @property {(calls: any, idOf: (title: string) => string) => Promise<unknown>} [after]
 */

const folder = new URL('./stories/', import.meta.url)
const files = readdirSync(folder).filter(name => name.endsWith('.mjs'))
/** @type {Feature[]} */
export const FEATURES = await Promise.all(
  files.sort().map(name => import(new URL(name, folder).href)),
)

/** @param {'en' | 'ja'} locale */
export const storiesIn = locale => FEATURES.flatMap(({ STORIES }) => STORIES?.[locale] ?? [])

const TURNS = FEATURES.flatMap(({ TURNS }) => TURNS ?? [])

/** The stand-in for `claude` lives each story once; asked again, it does what its words say. */
export const SCENARIO = {
  // What is asked about them on the way there has no time to think either.
  sideRuns: [
    ...TURNS,
    ...[...storiesIn('en'), ...storiesIn('ja')]
      .filter(({ autopilot }) => autopilot)
      .map(({ ask }) => ({ if: { text: ask } })),
  ].map(rule => ({ if: rule.if, steps: [{ pace: 0 }] })),
  turns: [
    ...TURNS,
    ...[...storiesIn('en'), ...storiesIn('ja')]
      .filter(({ steps }) => steps)
      .map(({ ask, steps }) => ({ if: { text: ask }, steps })),
  ].map(({ steps, ...rule }) => ({
    ...rule,
    times: 1,
    steps: [{ pace: 0 }, ...(steps ?? []), { pace: 1 }],
  })),
}
