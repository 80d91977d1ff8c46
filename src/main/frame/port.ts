// The desktop frame: everything the application asks of the desktop it runs on goes through
// this interface. `electron/` is what people use on a Mac; `local/` is a plain Node.js process
// with the window in an installed browser, for development, every test, and machines without
// Electron.

export interface FrameStart {
  /** The folder that holds package.json, `out/` and `assets/`. */
  appDir: string
}

/** Calls arrive here only from the window's top frame; sub-frames show pages written by an AI. */
export interface CallHost {
  /** The page's call resolves to what `run` gives, and rejects with its error's message. */
  handle(channel: string, run: (...args: unknown[]) => unknown): void
  /** The page isn't answered. */
  on(channel: string, run: (...args: unknown[]) => unknown): void
}

export interface Frame {
  readonly kind: 'electron' | 'local'
  /** The frame's own version, for the log. */
  readonly version: string
  readonly appVersion: string
  readonly packaged: boolean
  /** Where a packaged application keeps its resources; the source tree's root otherwise. */
  readonly resourcesDir: string
  readonly calls: CallHost

  // Before the frame is ready, in this order.
  openDebugPort(port: number): void
  /** No Dock icon and no menu bar; the start doesn't come to the front. */
  stayBehind(): void
  /** Scopes the single-instance lock. */
  setDataDir(dir: string): void
  /** False when another process holds this data folder. The lock dies with its process. */
  lock(): Promise<boolean>

  ready(): Promise<void>
  /** Another start found the lock taken. */
  onSecondStart(run: () => void): void
  onAllWindowsClosed(run: () => void): void
  /** Asked at every attempt to quit; false cancels it. */
  guardQuit(mayQuit: () => boolean): void
  /** Steps run once, in the order they were given, each whatever the others did. */
  onQuit(step: () => void): void
  /** After the last step the end waits for this once, for at most 3 s. */
  holdEnd(until: () => Promise<unknown>): void
  quit(): void
  /** Ends at once, without a question and without the quit steps. */
  exit(status: number): void
  /** In front of other applications, also when one of them is in use. */
  toFront(): void

  createWindow(options: WindowOptions): FrameWindow
  /** The first window, when there is one. */
  window(): FrameWindow | null

  notificationsSupported(): boolean
  /** Keep the answer for as long as a click on the notification shall work. */
  createNotification(notice: NotificationContent, events: NotificationEvents): FrameNotification
  /** The text on the Dock icon; the empty text removes it. */
  setBadge(text: string): void

  /** Keeps the system from idle sleep; the display may still turn off. */
  startPowerBlocker(): number
  stopPowerBlocker(id: number): void

  readonly secrets: SecretStorage
  /** The picture's real pixels, whatever its file name says of scale; null when unreadable. */
  decodeImage(file: Uint8Array): ImagePixels | null
  /** Opens an address with the system's default application for it. */
  openAddress(url: string): Promise<void>
  /** The user's languages, the preferred one first. */
  preferredLanguages(): string[]
  /** Whether the system trusts the application as an accessibility client. */
  accessibilityTrusted(options: { ask: boolean }): boolean
  createUpdateClient(options: UpdateOptions): UpdateClient
}

export interface WindowOptions {
  width: number
  height: number
  minWidth: number
  background: string
  /** Not shown, but painting and running at full speed. */
  stayBehind: boolean
  /** Whether the page may have a permission it asks for. */
  permissionAllowed(permission: string, isMainFrame: boolean): boolean
  /** The page asked for a new window. It never gets one. */
  onNewWindow(url: string): void
}

export interface PagePlace {
  /** The page's folder among the application's own files, with its `index.html`. */
  dir: string
  /** The development server's address, which then serves the page; only in unpackaged runs. */
  devServer: string | null
}

export interface FrameWindow {
  /** Resolves once the page can be used. */
  load(page: PagePlace): Promise<void>
  /** Sends to the page. An error when the window is destroyed. */
  send(channel: string, ...args: unknown[]): void
  show(): void
  hide(): void
  focus(): void
  restore(): void
  close(): void
  isVisible(): boolean
  isFocused(): boolean
  isMinimized(): boolean
  isDestroyed(): boolean
  onShow(run: () => void): void
  onFocus(run: () => void): void
  onClosed(run: () => void): void
  /** Asked at every attempt to close; false cancels it. */
  guardClose(mayClose: () => boolean): void
  /** A question attached to the window. Resolves to the pressed button's index. */
  ask(question: Question): Promise<number>
  /** Resolves to the chosen files' paths; an empty list when cancelled. */
  pickFiles(): Promise<string[]>
}

export interface Question {
  message: string
  detail: string
  buttons: string[]
  /** What Return presses. */
  defaultId: number
  /** What Escape presses. */
  cancelId: number
}

export interface NotificationContent {
  title: string
  subtitle?: string
  body: string
  /** The name of a sound's file; null shows it silently. */
  sound: string | null
}

export interface NotificationEvents {
  click(): void
  close(): void
  failed(error: string): void
}

export interface FrameNotification {
  show(): void
}

/** Short secrets, sealed with a key that the system keeps. */
export interface SecretStorage {
  /** The first answer after a start can take seconds. */
  available(): Promise<boolean>
  encrypt(plain: string): Promise<Uint8Array>
  decrypt(sealed: Uint8Array): Promise<string>
}

export interface ImagePixels {
  width: number
  height: number
  /** Four bytes a pixel, rows from the top. The order of the colours is the frame's own. */
  data: Uint8Array
}

export interface UpdateOptions {
  feed: string
  headers: Record<string, string>
}

export interface UpdateClient {
  /** Rejects when the check fails. `download` is there when a newer version is on its way. */
  check(): Promise<{ download: Promise<unknown> | null }>
  onError(run: (error: Error) => void): void
  onDownloaded(run: (version: string) => void): void
  /** The system's own word that a downloaded update is ready to be installed. */
  onStaged(run: () => void): void
  quitAndInstall(): void
}
