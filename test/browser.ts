import { findBrowser } from '../src/main/frame/local/browser'
import { findProgram } from '../src/main/programs/child-process'

export { findBrowser }

/** Chromium without windows of its own, which starts and draws in half the time. */
export const findQuickBrowser = () => findProgram('chromium-headless-shell', process.env.PATH ?? '')

/** What tests look at pages with. */
export const findTestBrowser = () => findQuickBrowser() ?? findBrowser()
