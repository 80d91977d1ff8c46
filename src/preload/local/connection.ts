import { Link } from '../../shared/frame/link'
import { CLOSED, type FromPage, type ToPage } from '../../shared/frame/messages'
import { resolveLocale, setLocale } from '../../shared/i18n'
import { cover } from './overlays'
import { words } from './words'

const RETRY_MS = 250
/** Refused this often, the application is gone: a busy one still accepts. */
const MAX_TRIES = 20

/**
 * The key came with the address, which it leaves at once. Unlike a cookie, this storage belongs to one
 * port: no other server on this machine is sent it.
 */
function ownKey(): string {
  const given = new URLSearchParams(location.search).get('key')
  if (given) {
    sessionStorage.setItem('key', given)
    history.replaceState(null, '', '/')
  }
  return sessionStorage.getItem('key') ?? ''
}

/** Keeps the line to the main process; answers what sends a message on it. */
export function connectFrame(take: (message: ToPage) => void): (message: FromPage) => void {
  const page = document.querySelector<HTMLMetaElement>('meta[name=frame-page]')?.content
  const link = new Link(message => take(message as ToPage))
  const key = ownKey()
  let tries = 0

  const open = () => {
    const address = `ws://${location.host}/frame?page=${page}&received=${link.received}`
    const socket = new WebSocket(address, key)
    socket.binaryType = 'arraybuffer'
    let greeted = false
    socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      if (greeted) {
        link.take(typeof data === 'string' ? data : new Uint8Array(data))
        return
      }
      greeted = true
      tries = 0
      link.connect(packet => socket.send(packet as string | Uint8Array<ArrayBuffer>), Number(data))
    }
    socket.onclose = ({ code }) => {
      link.disconnect()
      if (code === CLOSED.replaced) {
        cover(words().elsewhere, words().useHere, () => location.reload())
      } else if (code === CLOSED.stale) {
        location.reload()
      } else if (code === CLOSED.ended || tries >= MAX_TRIES) {
        window.close()
        cover(words().ended)
      } else {
        tries += 1
        setTimeout(open, RETRY_MS)
      }
    }
  }
  if (key) open()
  else {
    // Which language the application speaks it would only hear over the line.
    setLocale(resolveLocale(null, [...navigator.languages]))
    cover(words().noKey)
  }
  return message => link.send(message)
}
