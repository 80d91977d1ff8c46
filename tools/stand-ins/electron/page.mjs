// Draws the window's page in a browser that opens its address, with the application's own preload.

import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'

/** What the page loads first. It runs in the browser: the preload gets the little it may load. */
function beginPage(preload, pack, unpack) {
  const listeners = new Map()
  const ask = (kind, channel, args) =>
    fetch(`/electron/${kind}/${channel}`, { method: 'POST', body: pack(args) })
  const ipcRenderer = {
    on: (channel, run) => listeners.set(channel, [...(listeners.get(channel) ?? []), run]),
    off(channel, run) {
      const others = (listeners.get(channel) ?? []).filter(one => one !== run)
      listeners.set(channel, others)
    },
    send: (channel, ...args) => void ask('send', channel, args),
    async invoke(channel, ...args) {
      const answer = await ask('invoke', channel, args)
      const text = await answer.text()
      if (!answer.ok) throw new Error(text)
      return unpack(text)
    },
  }
  const contextBridge = {
    exposeInMainWorld: (name, api) => Object.defineProperty(window, name, { value: api }),
  }
  // A sandboxed page runs its preload as a plain script that can load little more than Electron.
  const require = name => {
    if (name !== 'electron') throw new Error(`module not found: ${name}`)
    return { contextBridge, ipcRenderer, webUtils: { getPathForFile: () => '' } }
  }
  preload(require, {}, { exports: {} })
  new EventSource('/electron/pushes').onmessage = ({ data }) => {
    const [channel, ...args] = unpack(data)
    for (const run of listeners.get(channel) ?? []) run({}, ...args)
  }
}

/** As much of a structured clone as crosses here. Both functions run on either side. */
const pack = value =>
  JSON.stringify(value, (_, one) => {
    if (one === undefined) return { $: 'nothing' }
    return one instanceof Uint8Array ? { $: 'bytes', bytes: [...one] } : one
  })
const unpack = text =>
  JSON.parse(text, (_, one) => {
    if (one?.$ === 'nothing') return undefined
    return one?.$ === 'bytes' ? Uint8Array.from(one.bytes) : one
  })

/**
 * `read` answers the page's files, `call` what the page asks for, `mayGo` whether it may go where it
 * wants to.
 * @param {{
 *   address: string
 *   preload: string
 *   read(address: string): Promise<Response>
 *   call(channel: string, args: unknown[]): Promise<unknown>
 *   mayGo(address: string): boolean
 * }} page
 */
export async function drawPage({ address, preload, read, call, mayGo }) {
  const script = `(${beginPage})((require, exports, module) => {${readFileSync(preload, 'utf8')}
}, ${pack}, ${unpack})`
  /** @type {import('node:http').ServerResponse | null} */
  let pushes = null
  /** What was sent while the page was still on its way. */
  let waiting = []

  const server = createServer(async (request, response) => {
    const path = request.url ?? '/'
    const [, , kind, channel = ''] = path.split('/')
    if (path === '/electron/page.js') {
      response.setHeader('Content-Type', 'text/javascript').end(script)
    } else if (kind === 'pushes') {
      response.writeHead(200, { 'Content-Type': 'text/event-stream' }).flushHeaders()
      pushes = response
      for (const message of waiting.splice(0)) response.write(message)
    } else if (path.startsWith('/electron/')) {
      const chunks = []
      for await (const chunk of request) chunks.push(chunk)
      try {
        const answer = await call(channel, unpack(Buffer.concat(chunks).toString()))
        response.end(kind === 'invoke' ? pack(structuredClone(answer)) : '')
      } catch (error) {
        // Of an error only its text arrives, with Electron's own words before it.
        response.writeHead(500).end(`Error invoking remote method '${channel}': ${error}`)
      }
    } else {
      await file(request, response, new URL(path, address).href)
    }
  })
  async function file(request, response, wanted) {
    const isPage = request.headers['sec-fetch-dest'] === 'document'
    // What the person or the application opens is nobody's to refuse.
    const isOwnWish = request.headers['sec-fetch-site'] !== 'none'
    if (isPage && isOwnWish && !mayGo(wanted)) return void response.writeHead(204).end()
    const found = await read(wanted)
    const body = Buffer.from(await found.arrayBuffer())
    const type = found.headers.get('Content-Type')
    response.writeHead(found.status, type === null ? {} : { 'Content-Type': type })
    if (!isPage) return void response.end(body)
    pushes = null
    waiting = []
    const [head, rest] = body.toString().split(/(?<=<head>)/)
    const own = '<link rel="icon" href="data:,"><script src="/electron/page.js"></script>'
    response.end(`${head}${own}${rest ?? ''}`)
  }
  server.listen(0, '127.0.0.1')
  await new Promise(done => server.once('listening', done))
  const { port } = /** @type {import('node:net').AddressInfo} */ (server.address())
  return {
    address: `http://127.0.0.1:${port}/`,
    send(channel, ...args) {
      const message = `data: ${pack([channel, ...args])}\n\n`
      if (pushes) pushes.write(message)
      else waiting.push(message)
    },
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}
