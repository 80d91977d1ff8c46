import { join } from 'node:path'
import {
  app,
  autoUpdater,
  type IpcMainEvent,
  type IpcMainInvokeEvent,
  ipcMain,
  Menu,
  Notification,
  nativeImage,
  powerSaveBlocker,
  safeStorage,
  shell,
  systemPreferences,
} from 'electron'
import { answerOf } from '../../../shared/frame/answer'
import type { Frame, FrameStart } from '../port'
import { QuitSteps } from '../quit-steps'
import { menuBar } from './menus'
import { registerPageScheme } from './page'
import { createUpdateClient } from './updates'
import { ElectronWindow } from './window'

// Electron takes every file that ends in `.asar` for a folder, also in the worktrees that are copied
// and deleted here.
process.noAsar = true

export function createFrame({ appDir }: FrameStart): Frame {
  const steps = new QuitSteps()
  let window: ElectronWindow | null = null
  const end = () => void steps.run().then(() => app.exit(0))

  registerPageScheme()
  app.whenReady().then(() => Menu.setApplicationMenu(Menu.buildFromTemplate(menuBar())))
  // Also when the update client or the system ends the application.
  app.on('will-quit', event => {
    event.preventDefault()
    end()
  })
  // Electron takes the signals for itself while it starts: it would ask the user, and the second
  // one, which a terminal sends along with the first, would kill the application.
  app.whenReady().then(() => {
    for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, end)
  })

  return {
    kind: 'electron',
    version: `electron ${process.versions.electron}`,
    appVersion: app.getVersion(),
    packaged: app.isPackaged,
    resourcesDir: app.isPackaged ? process.resourcesPath : appDir,
    calls: {
      handle(channel, run) {
        ipcMain.handle(channel, (event, ...args) => {
          if (!fromTopFrame(event)) throw new Error('Only the window itself may call')
          return answerOf(() => run(...args))
        })
      },
      on(channel, run) {
        ipcMain.on(channel, (event, ...args) => {
          if (fromTopFrame(event)) run(...args)
        })
      },
    },

    openDebugPort: port => app.commandLine.appendSwitch('remote-debugging-port', String(port)),
    stayBehind() {
      if (process.platform === 'darwin') app.setActivationPolicy('accessory')
    },
    setDataDir: dir => app.setPath('userData', dir),
    lock: async () => app.requestSingleInstanceLock(),

    ready: () => app.whenReady(),
    onSecondStart(run) {
      app.on('second-instance', run)
      // From the Finder or the Dock a Mac starts nothing a second time: it tells the first one.
      app.on('activate', (_event, hasVisibleWindows) => {
        if (!hasVisibleWindows) run()
      })
    },
    onAllWindowsClosed(run) {
      // An installation closes the window as well, and quits when the system has taken it over.
      // Whoever quits earlier ends the application without a new version to start.
      let installing = false
      autoUpdater.on('before-quit-for-update', () => {
        installing = true
      })
      autoUpdater.on('error', () => {
        if (installing && window?.isDestroyed()) run()
        installing = false
      })
      app.on('window-all-closed', () => {
        if (!installing) run()
      })
    },
    guardQuit(mayQuit) {
      app.on('before-quit', event => {
        if (!mayQuit()) event.preventDefault()
      })
    },
    onQuit: step => steps.add(step),
    holdEnd: until => steps.hold(until),
    quit: () => app.quit(),
    exit: status => app.exit(status),
    toFront: () => app.focus({ steal: true }),

    createWindow(options) {
      window = new ElectronWindow(options, join(appDir, 'out/preload/index.cjs'))
      return window
    },
    window: () => (window?.isDestroyed() ? null : window),

    notificationsSupported: () => Notification.isSupported(),
    createNotification({ title, subtitle, body, sound }, events) {
      const notification = new Notification({
        title,
        subtitle,
        body,
        silent: sound === null,
        sound: sound ?? undefined,
      })
      notification.on('click', () => events.click())
      notification.on('close', () => events.close())
      notification.on('failed', (_event, error) => events.failed(error))
      return notification
    },
    setBadge: text => app.dock?.setBadge(text),

    startPowerBlocker: () => powerSaveBlocker.start('prevent-app-suspension'),
    stopPowerBlocker: id => void powerSaveBlocker.stop(id),

    secrets: {
      available: () => safeStorage.isAsyncEncryptionAvailable(),
      encrypt: plain => safeStorage.encryptStringAsync(plain),
      decrypt: async sealed => (await safeStorage.decryptStringAsync(Buffer.from(sealed))).result,
    },
    decodeImage(file) {
      // From the bytes: an image made from a path named `…@2x.png` counts as half its size.
      const image = nativeImage.createFromBuffer(Buffer.from(file))
      return image.isEmpty() ? null : { ...image.getSize(), data: image.toBitmap() }
    },
    openAddress: url => shell.openExternal(url),
    preferredLanguages: () => app.getPreferredSystemLanguages(),
    accessibilityTrusted: ({ ask }) =>
      process.platform === 'darwin' && systemPreferences.isTrustedAccessibilityClient(ask),
    createUpdateClient,
  }
}

/** There is one window, so its top frame is the only one without a parent. */
function fromTopFrame({ senderFrame }: IpcMainEvent | IpcMainInvokeEvent): boolean {
  return senderFrame !== null && senderFrame.parent === null
}
