import type { Page } from 'playwright-core'

/** Writes into the page as a Japanese input method does. */
export async function inputMethod(page: Page) {
  const input = await page.context().newCDPSession(page)
  return {
    /** The text stands in the field, and is still being composed. */
    compose: (text: string) =>
      input.send('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      }),
    /** What the composed text has become. */
    finish: (text: string) => input.send('Input.insertText', { text }),
  }
}
