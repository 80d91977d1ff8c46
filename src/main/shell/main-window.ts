import { isWebUrl } from '../../shared/browser'
import type { Frame, FrameWindow } from '../frame/port'
import { permissionAllowed } from './permissions'

/** Scripted, unattended runs must not take the user's focus. */
export function opensInBackground(env: NodeJS.ProcessEnv, packaged: boolean): boolean {
  return !packaged && env.VANTREL_E2E_BACKGROUND === '1'
}

export function createMainWindow(frame: Frame, options: { stayBehind: boolean }): FrameWindow {
  return frame.createWindow({
    width: 1280,
    height: 840,
    minWidth: 940,
    background: '#17171a',
    stayBehind: options.stayBehind,
    permissionAllowed,
    // The fallback for links that the page doesn't route itself.
    onNewWindow(url) {
      if (!isWebUrl(url)) return
      frame.openAddress(url).catch(error => console.error('Could not open a link', error))
    },
  })
}

/** Brings it back to the user, from wherever it is. */
export function showMainWindow(frame: Frame): void {
  const window = frame.window()
  if (!window || window.isDestroyed()) return
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
  frame.toFront()
}
