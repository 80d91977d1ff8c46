// As much of Electron as shows in which order the application opens, asks, updates and ends, and how
// it calls the person. It prints what somebody at a Mac would notice, and the address where a browser
// sees the window. It does what STANDIN_ELECTRON says: a list of `quit`, `close`, `install` and
// `activate`, each with the button that answers the question, as in `quit=1`; `allow` and `refuse`
// answer macOS, which asks whether the application may notify.
// With `intrude`, a page inside the window's page makes the calls that only the window may make.

import { EventEmitter } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { drawPage } from './page.mjs'

const tell = (...words) => process.stdout.write(`electron: ${words.join(' ')}\n`)
const refusable = (emitter, name, details = {}) => {
  let refused = false
  emitter.emit(name, { ...details, preventDefault: () => (refused = true) })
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

class App extends EventEmitter {
  isPackaged = Boolean(resources)
  commandLine = { appendSwitch() {} }
  getVersion = () => '1.0.0'
  getPreferredSystemLanguages = () => ['en-US']
  dock = { setBadge: text => notifying === 'allowed' && tell('the Dock shows', text || 'nothing') }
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

/** Only what the page begins itself is asked about. */
class WebContents extends EventEmitter {
  session = { setPermissionRequestHandler() {}, setPermissionCheckHandler() {} }
  /** @type {Awaited<ReturnType<typeof drawPage>> | null} */
  page = null

  setWindowOpenHandler() {}
  send = (...message) => this.page?.send(...message)

  mayGo(url) {
    return !refusable(this, 'will-frame-navigate', { url, isMainFrame: true })
  }
}

export class BrowserWindow extends EventEmitter {
  constructor({ webPreferences }) {
    super()
    if (!isReady) throw new Error('There is no window before the application is ready')
    open = this
    this.preload = webPreferences.preload
  }

  webContents = new WebContents()
  isDestroyed = () => open !== this
  isVisible = () => true
  isFocused = () => false
  isMinimized = () => false
  show = () => tell('shown')
  focus() {}

  async loadURL(address) {
    const page = await drawPage({
      address,
      preload: this.preload,
      read: url => serve({ url }),
      call: async (channel, args) => calls.get(channel)({ senderFrame: { parent: null } }, ...args),
      mayGo: url => this.webContents.mayGo(url),
    })
    this.webContents.page = page
    process.stdout.write(`Window: ${page.address}\n`)
    void live()
  }

  close() {
    if (refusable(this, 'close')) {
      isQuitting = false
      return
    }
    open = null
    this.webContents.page?.close()
    tell('closed')
    this.emit('closed')
    if (isQuitting) app.end()
    else app.emit('window-all-closed')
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

/** What macOS has of the person: it asks once. @type {'unasked' | 'asked' | 'allowed' | 'refused'} */
let notifying = 'unasked'
function askToNotify() {
  if (notifying !== 'unasked') return
  notifying = 'asked'
  tell('may Vantrel notify?')
}

/** Its first use asks, whatever that is. What comes before the answer is lost. */
export class Notification extends EventEmitter {
  static isSupported() {
    askToNotify()
    return true
  }

  constructor(content) {
    super()
    askToNotify()
    this.content = content
  }

  show() {
    const { title, body } = this.content
    setImmediate(() => {
      if (notifying === 'allowed') {
        tell('notified,', `${title}: ${body}`)
        this.emit('show', {})
      } else {
        const error = 'The operation couldn’t be completed. (UNErrorDomain error 1.)'
        this.emit('failed', {}, error)
      }
    })
  }
}
export const powerSaveBlocker = { start: () => 1, stop() {} }
export const systemPreferences = { isTrustedAccessibilityClient: () => false }
export const nativeImage = {}

/** After each new signature macOS wants the login password before it gives out the key. */
const withKey = answer => async text => {
  tell('the keychain is asked')
  return answer(text)
}
export const safeStorage = {
  isAsyncEncryptionAvailable: withKey(() => true),
  encryptStringAsync: withKey(plain => Buffer.from(plain).reverse()),
  decryptStringAsync: withKey(sealed => ({ result: Buffer.from(sealed).reverse().toString() })),
}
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
    else if (name === 'allow' || name === 'refuse') {
      if (notifying === 'asked') notifying = name === 'allow' ? 'allowed' : 'refused'
    } else if (name === 'install') calls.get('runUpdate')({ senderFrame: { parent: null } })
    else if (name === 'intrude') await intrude()
  }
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
