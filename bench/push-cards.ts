import type { Page } from 'playwright-core'

export const PUSHES = 200

/**
 * In each push another session has moved on. Each round goes on from the last one: its first push
 * would change all cards at once.
 */
export function pushCards(page: Page): Promise<void> {
  return page.evaluate(async count => {
    const cards = (await window.quorl.listSessions()).slice()
    for (let i = 0; i < count; i++) {
      const at = i % cards.length
      const card = cards[at]
      const edits = (card?.elapsedMin ?? 0) + 1
      if (card) cards[at] = { ...card, activity: `Edit file ${edits}`, elapsedMin: edits }
      window.fake.push('onCards', cards)
      await new Promise(resolve => setTimeout(resolve, 20))
    }
  }, PUSHES)
}
