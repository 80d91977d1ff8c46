import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'
import type { Args, ChannelName, InvokeName } from '../../../src/shared/api-spec'
import type { CardData } from '../../../src/shared/session/card'
import type { SessionEvent } from '../../../src/shared/session/events'
import { findTestBrowser } from '../../browser'
import { Gallery, openHouse, type ShowOptions } from './gallery'

/**
 * From one scene to the next, the page keeps what it draws on: half of the memory that a scene takes.
 * Of such lists the browser heeds only the last, so the one that matters of the test tool's own is here.
 */
const KEEP_CANVAS = '--disable-features=RenderDocument,PaintHolding'

/** One for all files that this process runs. It ends with the process. */
const shared = globalThis as { gallery?: Promise<Gallery> }

/**
 * The window's scenes for the tests of one file, and what most tests do with the one that is shown. A test fails too when its scene reported an error.
 */
export function openGallery() {
  // Browsers take their time on a busy machine.
  vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })
  let gallery: Gallery | undefined
  let page: Page
  beforeAll(async () => {
    shared.gallery ??= openHouse(findTestBrowser(), [KEEP_CANVAS]).then(house => new Gallery(house))
    gallery = await shared.gallery
  })
  afterEach(() => {
    expect(gallery?.errors.splice(0)).toEqual([])
  })
  afterAll(() => gallery?.leave())
  return {
    async show(scene: string, options?: ShowOptions): Promise<Page> {
      if (!gallery) throw new Error('The gallery opens before the first test')
      page = await gallery.show(scene, options)
      return page
    },

    /** One key after the other. */
    async press(...keys: string[]): Promise<void> {
      for (const key of keys) await page.keyboard.press(key)
    },

    /** The arguments of each call that the page has made of one channel. */
    calls<Name extends ChannelName>(name: Name): Promise<Args<Name>[]> {
      return page.evaluate(asked => window.fake.callsOf(asked as Name), name as string)
    },

    /** From now on, each call of that channel waits until `settle` answers it. */
    hold: (name: InvokeName) => page.evaluate(held => window.fake.hold(held), name),
    /** Answers one of the calls that wait: the oldest, or that many after it. */
    settle: (answer: unknown, after = 0) =>
      page.evaluate(([value, place]) => window.fake.settle(value, place), [answer, after] as const),

    /** The main process tells that all sessions have changed. */
    change: (fields: Partial<CardData>) =>
      page.evaluate(async now => {
        const cards = await window.quorl.listSessions()
        window.fake.push(
          'onCards',
          cards.map(card => ({ ...card, ...now })),
        )
      }, fields),

    /** More events in the conversation of the scene "chat/long". */
    arrive: (...events: SessionEvent[]) =>
      page.evaluate(all => window.arrive(all), events as unknown as never),

    /** A frame for the notices, one for what they lead to, and one to be painted. */
    painted: () =>
      page.evaluate(async () => {
        for (let i = 0; i < 4; i++) await new Promise(requestAnimationFrame)
      }),
  }
}
