import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { chromium } from 'playwright-core'
import { findBrowser } from '../src/main/frame/local/browser'
import { acceptWebSocket, type WebSocketConnection } from '../src/main/frame/local/websocket'
import { LocalWindow } from '../src/main/frame/local/window'
import type { QuorlApi } from '../src/shared/api-spec'
import { emptyPage } from '../test/journeys/empty-page'
import type { BenchRow } from './row'

declare global {
  var quorl: QuorlApi
  var came: Promise<void>
  var take: ((message: unknown) => void) | undefined
}

const COUNT = 20_000
const EVENT = {
  sessionId: 'b3a1',
  at: 1_798_600_000_000,
  event: {
    kind: 'text',
    text: 'A line of an answer, as it comes while a session works. '.repeat(4),
  },
}

export const rows: BenchRow[] = [
  {
    name: `${COUNT} pushes to the window, against a bare socket with JSON`,
    aim: 2,
    async prepare() {
      const empty = emptyPage()
      const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
      const page = await browser.newPage()
      const window = new LocalWindow(
        {
          width: 1280,
          height: 840,
          minWidth: 940,
          background: '#17171a',
          stayBehind: true,
          permissionAllowed: () => false,
          onNewWindow: () => {},
        },
        { dataDir: '', debugPort: null, calls: new Map(), onClosed: () => {} },
      )
      await window.load({ dir: empty.dir, devServer: null })
      await page.goto(window.address)
      await page.waitForFunction(() => 'quorl' in globalThis)

      const bare = await bareSocket()
      const barePage = await browser.newPage()
      await barePage.goto(`http://127.0.0.1:${bare.port}`)
      await barePage.evaluate(
        () =>
          new Promise<void>(done => {
            const socket = new WebSocket(`ws://${location.host}`)
            socket.onopen = () => done()
            socket.onmessage = ({ data }) => globalThis.take?.(JSON.parse(data))
          }),
      )

      return {
        async ours() {
          await page.evaluate(count => {
            globalThis.came = new Promise<void>(done => {
              let seen = 0
              const stop = globalThis.quorl.onChatAppend(() => {
                seen += 1
                if (seen < count) return
                stop()
                done()
              })
            })
          }, COUNT)
          const started = performance.now()
          for (let i = 0; i < COUNT; i++) window.send('onChatAppend', 'b3a1', EVENT)
          await page.evaluate(() => globalThis.came)
          return performance.now() - started
        },
        async bare() {
          await barePage.evaluate(count => {
            globalThis.came = new Promise<void>(done => {
              let seen = 0
              globalThis.take = () => {
                seen += 1
                if (seen === count) done()
              }
            })
          }, COUNT)
          const started = performance.now()
          for (let i = 0; i < COUNT; i++) bare.send(JSON.stringify(['onChatAppend', 'b3a1', EVENT]))
          await barePage.evaluate(() => globalThis.came)
          return performance.now() - started
        },
        async dispose() {
          await browser.close()
          window.destroy()
          bare.close()
          empty.remove()
        },
      }
    },
  },
]

async function bareSocket() {
  let socket: WebSocketConnection
  const server = createServer((_request, response) => response.end('<!doctype html>'))
  server.on('upgrade', (request, stream, head) => {
    socket = acceptWebSocket(request, stream, head, { message: () => {}, closed: () => {} })
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    port: (server.address() as AddressInfo).port,
    send: (text: string) => socket.send(text),
    close: () => server.close(),
  }
}
