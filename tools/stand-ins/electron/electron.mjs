// As much of Electron as shows in which order the application opens, asks, updates and ends. It
// prints what a person at a Mac would notice, and does what STANDIN_ELECTRON says: a list of `quit`,
// `close`, `install` and `activate`, each with the button that answers the question, as in `quit=1`.
// With `ask`, the page makes a call that is answered and one that is refused.
// With `intrude`, a page inside the window's page makes the calls that only the window may make.

import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { setTimeout as pause } from 'node:timers/promises'
import { runInNewContext } from 'node:vm'

const tell = (...words) => process.stdout.write(`electron: ${words.join(' ')}\n`)
const refusable = (emitter, name) => {
  let refused = false
  emitter.emit(name, { preventDefault: () => (refused = true) })
  return refused
}
const calls = new Map()
const resources = process.env.STANDIN_ELECTRON_RESOURCES
process.resourcesPath = resources
let isReady = false
let isQuitting = false
let answer = 0
/** @type {BrowserWindow | null} */
let open = null
/** @type {any} what the preload gives the page */
let page = null

class App extends EventEmitter {
  isPackaged = Boolean(resources)
  commandLine = { appendSwitch() {} }
  getVersion = () => '1.0.0'
  getPreferredSystemLanguages = () => ['en-US']
  setPath() {}
  setActivationPolicy() {}
  focus() {}

  requestSingleInstanceLock() {
    // The entry is read to its end first.
    setTimeout(() => {
      isReady = true
      this.emit('ready')
    })
    return true
  }

  whenReady() {
    return new Promise(resolve => this.once('ready', resolve))
  }

  quit() {
    if (isQuitting || refusable(this, 'before-quit')) return
    isQuitting = true
    if (open) open.close()
    else this.end()
  }

  end() {
    isQuitting = false
    if (!refusable(this, 'will-quit')) process.exit(1)
  }

  exit(status) {
    tell('ended')
    process.exit(status)
  }
}
export const app = new App()

export class BrowserWindow extends EventEmitter {
  constructor({ webPreferences }) {
    super()
    if (!isReady) throw new Error('There is no window before the application is ready')
    open = this
    this.bridge = preload(webPreferences.preload)
  }

  webContents = Object.assign(new EventEmitter(), {
    session: { setPermissionRequestHandler() {}, setPermissionCheckHandler() {} },
    setWindowOpenHandler() {},
    send() {},
  })

  isDestroyed = () => open !== this
  isVisible = () => true
  isMinimized = () => false
  show = () => tell('shown')
  focus() {}

  async loadURL(address) {
    const html = await (await serve({ url: address })).text()
    const script = /<script[^>]* src="([^"]+)"/.exec(html)?.[1] ?? ''
    const { headers } = await serve({ url: new URL(script, address).href })
    tell(`page with ${headers.get('Content-Type')} and ${this.bridge}`)
    void live()
  }

  close() {
    if (refusable(this, 'close')) {
      isQuitting = false
      return
    }
    open = null
    tell('closed')
    this.emit('closed')
    if (isQuitting) app.end()
    else app.emit('window-all-closed')
  }
}

/** A sandboxed page runs its preload as a plain script that can load little more than Electron. */
function preload(file) {
  let bridge = 'no bridge'
  const contextBridge = {
    exposeInMainWorld(name, api) {
      bridge = `${Object.keys(api).length} calls in ${name}`
      page = api
    },
  }
  const require = name => {
    if (name !== 'electron') throw new Error(`module not found: ${name}`)
    return { contextBridge, ipcRenderer: { invoke }, webUtils: {} }
  }
  runInNewContext(readFileSync(file, 'utf8'), { require, exports: {}, module: { exports: {} } })
  return bridge
}

/** Of an error only its text arrives, with Electron's own words before it. */
async function invoke(channel, ...args) {
  try {
    return structuredClone(await calls.get(channel)({ senderFrame: { parent: null } }, ...args))
  } catch (error) {
    throw new Error(`Error invoking remote method '${channel}': ${error}`)
  }
}

export const Menu = { buildFromTemplate: () => ({}), setApplicationMenu() {} }

let serve = async _request => new Response()
export const protocol = {
  registerSchemesAsPrivileged() {
    if (isReady) throw new Error('Schemes are registered before the application is ready')
  },
  handle(_scheme, handler) {
    serve = handler
  },
}

class Updater extends EventEmitter {
  setFeedURL() {}
  async checkForUpdates() {
    await pause(1)
    this.emit('update-available')
    this.emit('update-downloaded', {}, '', '2.0.0')
  }

  async quitAndInstall() {
    this.emit('before-quit-for-update')
    open?.close()
    // The system takes over in its own time. An application that is gone by then isn't started again.
    await pause(200)
    tell('starts again as the new version')
    app.quit()
  }
}
export const autoUpdater = new Updater()

export const dialog = {
  async showMessageBox(_window, { buttons }) {
    tell('asked,', buttons[answer])
    return { response: answer }
  },
}
export const ipcMain = {
  handle: (channel, run) => calls.set(channel, run),
  on: (channel, run) => calls.set(channel, run),
}
export class Notification extends EventEmitter {
  static isSupported = () => false
}
export const powerSaveBlocker = { start: () => 1, stop() {} }
export const systemPreferences = { isTrustedAccessibilityClient: () => false }
export const nativeImage = {}
export const safeStorage = {}
export const shell = {}
export const clipboard = {}

/** What the person does, one after the other. */
async function live() {
  for (const deed of (process.env.STANDIN_ELECTRON ?? '').split(',')) {
    await pause(100)
    const [name, button = '0'] = deed.split('=')
    answer = Number(button)
    if (name === 'quit') app.quit()
    else if (name === 'close') open?.close()
    else if (name === 'activate') app.emit('activate', {}, false)
    else if (name === 'ask') await ask()
    else if (name === 'install') calls.get('runUpdate')({ senderFrame: { parent: null } })
    else if (name === 'intrude') await intrude()
  }
}

async function ask() {
  tell('answered', await page.isDirty('nobody'))
  await page.getDiff('nobody').catch(error => tell('refused,', error.message))
}

async function intrude() {
  let got = 0
  // Whatever reads what it is called with, or answers, has let the call in.
  const argument = { toString: () => String(++got) }
  for (const run of calls.values()) {
    const answer = await (async () => run({ senderFrame: { parent: {} } }, argument))().catch(
      () => undefined,
    )
    if (answer !== undefined) got += 1
  }
  tell(`a page inside the page got through ${got} times with ${calls.size} calls`)
}
