import type { Locator, Page } from 'playwright-core'
import type { SessionState } from '../../src/shared/session/state'
import { callsOf, until } from './kit'

/** Sends what stands in a composer, as soon as the window lets it go. */
export async function sendFrom(box: Locator): Promise<void> {
  await box.locator('xpath=ancestor::*[@data-composer]').locator('[data-send]:enabled').waitFor()
  await box.press('Meta+Enter')
}

/** What a user does with sessions, through the page's own calls. */
export function sessionsOn(page: Page) {
  const quorl = callsOf(page)
  const card = async (id: string) =>
    (await quorl.listSessions()).find(({ sessionId }) => sessionId === id)
  const reaches = (id: string, state: SessionState) =>
    until(async () => (await card(id))?.state === state)
  const eventsOf = async (id: string) => (await quorl.historyEvents(id)).map(({ event }) => event)
  /** Before an instruction is given; gives back what waits for the end of its turn. */
  const nextEnd = async (id: string) => {
    const ends = async () => (await eventsOf(id)).filter(({ kind }) => kind === 'result').length
    const before = await ends()
    return () => until(async () => (await ends()) > before)
  }
  /** Gives an instruction and waits for the end of its turn. */
  const tell = async (id: string, text: string) => {
    const end = await nextEnd(id)
    await quorl.send(id, text)
    await end()
  }
  /** Waits until a further answer calls the person. Before, GitHub is asked whether checks still run. */
  const called = (id: string, before = 0) =>
    until(async () => {
      const now = await card(id)
      return now && now.unseenTurns > before && !now.ciHold
    })
  const launch = async (repo: string) => {
    const launched = await quorl.launch(repo)
    if (!launched.ok) throw new Error(launched.reason)
    await reaches(launched.sessionId, 'waiting_input')
    return launched.sessionId
  }
  return { quorl, card, reaches, eventsOf, nextEnd, tell, called, launch }
}
