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
  /** One for all scenes: a new one costs as much as five of them. */
  private page: Page | null = null
  /** Whether its things may move; unknown at first. */
  private moves: boolean | null = null
  /** Once it was set, a page keeps its clock from one scene to the next. */
  private clock: 'stands' | 'runs' | null = null

  constructor(
    private readonly house: GalleryHouse,
    private readonly isForPictures = false,
  ) {}

  /** In a house of its own, with all that a user sees. */
  static open = async () => new Gallery(await openHouse(), true)

  /** Shows one scene, in place of the last. `window.fake` in it is the main process. */
  async show(scene: string, options: ShowOptions = {}): Promise<Page> {
    const { locale = 'en', theme = 'vantrel', width = 1280, height = 840, motion, clock } = options
    const page = await this.ownPage()
    // The new scene would begin with the pointer where the last one left it.
    await page.mouse.move(-1, -1)
    // Either would draw the last scene anew.
    const size = page.viewportSize()
    if (size?.width !== width || size.height !== height) {
      await page.setViewportSize({ width, height })
    }
    if (this.moves !== Boolean(motion)) {
      this.moves = Boolean(motion)
      await page.emulateMedia({ reducedMotion: motion ? 'no-preference' : 'reduce' })
    }
    if (clock) {
      await page.clock.install({ time: Date.now() })
      await page.clock.pauseAt(Date.now() + 60_000)
      this.clock = 'stands'
    } else if (this.clock === 'stands') {
      await page.clock.resume()
      this.clock = 'runs'
    }
    await this.go(page, `?${new URLSearchParams({ scene, locale, theme })}`)
    return page
  }

  async scenes(): Promise<{ name: string; layout?: string }[]> {
    const page = await this.ownPage()
    await this.go(page, '')
    return page
      .locator('nav a')
      .evaluateAll(links =>
        links.map(link => ({ name: link.textContent, layout: link.dataset.layout })),
      )
  }

  async close(): Promise<void> {
    const { browser, server } = this.house
    await browser.close()
    server.closeAllConnections()
    server.close()
  }

  /** Who comes next begins with the right time. */
  async leave(): Promise<void> {
    if (this.clock === null) return
    await this.page?.close()
    this.page = null
  }

  private async ownPage(): Promise<Page> {
    if (this.page) return this.page
    const page = await this.house.browser.newPage()
    page.setDefaultTimeout(60_000)
    page.on('pageerror', error => this.errors.push(String(error.stack)))
    page.on('console', message => {
      if (message.type() === 'error') this.errors.push(message.text())
    })
    if (!this.isForPictures) await spareBlur(page)
    this.moves = null
    this.clock = null
    this.page = page
    return page
  }

  private async go(page: Page, query: string): Promise<void> {
    const { port } = this.house.server.address() as AddressInfo
    await page.goto(`http://127.0.0.1:${port}/${query}`)
    // To ask for the element itself would send the page a second copy of what finds it: 350 KB.
    await page.locator('html[data-drawn]').waitFor({ state: 'attached' })
  }
}

/** The built scenes and a browser: what takes the time. */
export interface GalleryHouse {
  server: Server
  browser: Browser
}

export async function openHouse(
  executablePath = findBrowser(),
  args: string[] = [],
): Promise<GalleryHouse> {
  if (!executablePath) throw new Error('This needs a browser such as chromium on PATH')
  const [browser, files] = await Promise.all([
    chromium.launch({ executablePath, args }),
    buildPages(),
  ])
  return { server: await serve(files), browser }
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
