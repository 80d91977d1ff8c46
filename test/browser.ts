import type { BrowserContext, Page } from 'playwright-core'
import { findBrowser } from '../src/main/frame/local/browser'
import { findProgram } from '../src/main/programs/child-process'

export { findBrowser }

/** Chromium without windows of its own, which starts and draws in half the time. */
export const findQuickBrowser = () => findProgram('chromium-headless-shell', process.env.PATH ?? '')

/** What tests look at pages with. */
export const findTestBrowser = () => findQuickBrowser() ?? findBrowser()

/**
 * Without a graphics card, the browser computes what shines blurred through a dialog anew for each
 * frame: half of what the tests of the window cost.
 */
export async function spareBlur(place: BrowserContext | Page): Promise<void> {
  await place.addInitScript(`{
    const sheet = new CSSStyleSheet()
    sheet.replaceSync('* { backdrop-filter: none !important }')
    document.adoptedStyleSheets.push(sheet)
  }`)
}
