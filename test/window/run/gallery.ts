import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, resolve } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { findBrowser } from '../../../src/main/frame/local/browser'
import { spareBlur } from '../../browser'
import type { FakeQuorl } from '../fake-quorl'
import type { Look } from '../scene'

declare global {
  interface Window {
    fake: FakeQuorl
  }
}

export interface ShowOptions extends Partial<Look> {
  width?: number
  height?: number
  /** The running marks move; by default everything stands still. */
  motion?: boolean
  /** Time stands still until `page.clock` moves it. */
  clock?: boolean
}

/** The scenes of the window in a real browser. */
export class Gallery {
  /** What any scene reported as an error so far. */
  readonly errors: string[] = []
  /** The page keeps its clock from one scene to the next. */
  private stands = false

  private constructor(
    private readonly house: GalleryHouse,
    private readonly page: Page,
    private readonly leave: () => Promise<void>,
  ) {
    page.setDefaultTimeout(60_000)
    page.on('pageerror', error => this.errors.push(String(error.stack)))
    page.on('console', message => {
      if (message.type() === 'error') this.errors.push(message.text())
    })
  }

  /** In a house of its own, or as one of several that take turns in theirs. */
  static async open(theirs?: GalleryHouse): Promise<Gallery> {
    const house = theirs ?? (await openHouse())
    const page = await house.browser.newPage()
    // Pictures are taken in a house of their own.
    if (theirs) await spareBlur(page)
    return new Gallery(house, page, () => (theirs ? page.close() : closeHouse(house)))
  }

  /**
   * Shows one scene, in place of the last: a new page would cost a second. `window.fake` in it is
   * the main process.
   */
  async show(scene: string, options: ShowOptions = {}): Promise<Page> {
    const { locale = 'en', theme = 'vantrel', width = 1280, height = 840, motion, clock } = options
    await this.page.setViewportSize({ width, height })
    await this.page.emulateMedia({ reducedMotion: motion ? 'no-preference' : 'reduce' })
    if (clock) {
      await this.page.clock.install({ time: Date.now() })
      await this.page.clock.pauseAt(Date.now() + 60_000)
    } else if (this.stands) await this.page.clock.resume()
    this.stands = clock === true
    await this.page.goto(`${this.address}?${new URLSearchParams({ scene, locale, theme })}`)
    await this.page.waitForSelector('html[data-drawn]', { state: 'attached' })
    return this.page
  }

  async scenes(): Promise<{ name: string; layout?: string }[]> {
    await this.page.goto(this.address)
    await this.page.waitForSelector('html[data-drawn]', { state: 'attached' })
    return this.page
      .locator('nav a')
      .evaluateAll(links =>
        links.map(link => ({ name: link.textContent, layout: link.dataset.layout })),
      )
  }

  close(): Promise<void> {
    return this.leave()
  }

  private get address(): string {
    return `http://127.0.0.1:${(this.house.server.address() as AddressInfo).port}/`
  }
}

/** The built scenes and a browser: what takes the time. */
export interface GalleryHouse {
  server: Server
  browser: Browser
}

export async function openHouse(executablePath = findBrowser()): Promise<GalleryHouse> {
  if (!executablePath) throw new Error('This needs a browser such as chromium on PATH')
  const [browser, files] = await Promise.all([chromium.launch({ executablePath }), buildPages()])
  return { server: await serve(files), browser }
}

async function closeHouse({ server, browser }: GalleryHouse): Promise<void> {
  await browser.close()
  server.closeAllConnections()
  server.close()
}

type Files = Map<string, string | Uint8Array>

/** Kept in memory: several tests build it at once and none of them leaves anything behind. */
async function buildPages(): Promise<Files> {
  // What Vite calls a script like the benchmark. React would spend its time on checking itself; in
  // tests it may.
  if (process.env.NODE_ENV === 'development') process.env.NODE_ENV = 'production'
  const built = (await build({
    configFile: resolve(import.meta.dirname, 'vite.config.ts'),
    logLevel: 'error',
    build: { write: false },
  })) as Rolldown.RolldownOutput
  return new Map(
    built.output.map(file => [
      `/${file.fileName}`,
      file.type === 'chunk' ? file.code : file.source,
    ]),
  )
}

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
}

async function serve(files: Files): Promise<Server> {
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://gallery')
    const name = pathname === '/' ? '/index.html' : pathname
    const file = files.get(name)
    if (file === undefined) {
      response.writeHead(name === '/favicon.ico' ? 204 : 404).end()
      return
    }
    const type = TYPES[extname(name)] ?? ''
    // The page keeps what has a hash in its name, also as compiled: half of what a scene costs.
    const keep = name === '/index.html' ? 'no-cache' : 'max-age=86400, immutable'
    response.writeHead(200, { 'Content-Type': type, 'Cache-Control': keep }).end(file)
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return server
}
