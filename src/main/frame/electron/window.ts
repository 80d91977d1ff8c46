import { BrowserWindow, clipboard, dialog, Menu } from 'electron'
import type { FrameWindow, PagePlace, Question, WindowOptions } from '../port'
import { contextMenu } from './menus'
import { servePage } from './page'

export class ElectronWindow implements FrameWindow {
  private readonly window: BrowserWindow
  private address = ''

  constructor(options: WindowOptions, preload: string) {
    const { stayBehind, permissionAllowed } = options
    this.window = new BrowserWindow({
      width: options.width,
      height: options.height,
      minWidth: options.minWidth,
      backgroundColor: options.background,
      titleBarStyle: 'hiddenInset',
      titleBarOverlay: true,
      // On the line of the texts in the head, which is 52 px high.
      trafficLightPosition: { x: 19, y: 19 },
      acceptFirstMouse: true,
      show: !stayBehind,
      paintWhenInitiallyHidden: true,
      webPreferences: {
        preload,
        sandbox: true,
        contextIsolation: true,
        nodeIntegration: false,
        backgroundThrottling: !stayBehind,
      },
    })
    const { webContents } = this.window
    webContents.setWindowOpenHandler(({ url }) => {
      options.onNewWindow(url)
      return { action: 'deny' }
    })
    webContents.on('context-menu', (_event, at) => {
      const items = contextMenu(at, {
        correct: word => webContents.replaceMisspelling(word),
        copy: text => clipboard.writeText(text),
      })
      if (items.length === 0) return
      Menu.buildFromTemplate(items).popup({ window: this.window, frame: at.frame ?? undefined })
    })
    // Without this the window stays white while the sessions go on behind it.
    let lastReload = 0
    webContents.on('render-process-gone', (_event, { reason }) => {
      const crashesAtOnce = Date.now() - lastReload < 10_000
      if (reason === 'clean-exit' || crashesAtOnce) return
      lastReload = Date.now()
      webContents.reload()
    })
    webContents.on('will-frame-navigate', event => {
      const loadsItselfAgain = event.isMainFrame && event.url.split('#')[0] === this.address
      if (!loadsItselfAgain) event.preventDefault()
    })
    webContents.session.setPermissionRequestHandler((_contents, permission, answer, details) =>
      answer(permissionAllowed(permission, details.isMainFrame)),
    )
    webContents.session.setPermissionCheckHandler((_contents, permission, _origin, details) =>
      permissionAllowed(permission, details.isMainFrame),
    )
  }

  async load({ dir, devServer }: PagePlace): Promise<void> {
    this.address = new URL(devServer ?? servePage(dir)).href
    await this.window.loadURL(this.address)
  }

  send(channel: string, ...args: unknown[]): void {
    this.window.webContents.send(channel, ...args)
  }

  show = () => this.window.show()
  hide = () => this.window.hide()
  focus = () => this.window.focus()
  restore = () => this.window.restore()
  close = () => this.window.close()
  isVisible = () => this.window.isVisible()
  isFocused = () => this.window.isFocused()
  isMinimized = () => this.window.isMinimized()
  isDestroyed = () => this.window.isDestroyed()
  onShow = (run: () => void) => void this.window.on('show', run)
  onFocus = (run: () => void) => void this.window.on('focus', run)
  onClosed = (run: () => void) => void this.window.on('closed', run)

  guardClose(mayClose: () => boolean): void {
    this.window.on('close', event => {
      if (!mayClose()) event.preventDefault()
    })
  }

  async ask(question: Question): Promise<number> {
    const answer = await dialog.showMessageBox(this.window, { type: 'question', ...question })
    return answer.response
  }

  async pickFiles(): Promise<string[]> {
    const answer = await dialog.showOpenDialog(this.window, {
      properties: ['openFile', 'multiSelections'],
    })
    return answer.canceled ? [] : answer.filePaths
  }
}
