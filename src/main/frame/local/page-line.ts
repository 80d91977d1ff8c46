import { Link } from '../../../shared/frame/link'
import { CLOSED, type FromPage, type ToPage } from '../../../shared/frame/messages'
import type { SocketRequest } from './server'
import type { WebSocketConnection } from './websocket'

/** How long a page may be gone before its line is given up. */
const BREAK_MS = 10_000

interface Page {
  number: number
  link: Link
  socket: WebSocketConnection | null
  forget: NodeJS.Timeout | null
}

interface PageEvents {
  /** A page that has just loaded: nothing has been drawn over it yet. */
  opened(): void
  message(message: FromPage): void
  /** The page is gone and didn't come back. */
  lost(): void
}

/** The line to the newest page. A break of its socket loses nothing. */
export class PageLine {
  private page: Page | null = null
  private ended = false

  constructor(private readonly events: PageEvents) {}

  connect(request: SocketRequest): void {
    const known = this.page
    if (this.ended || (known && request.page < known.number)) {
      refuse(request, this.ended ? CLOSED.ended : CLOSED.replaced)
      return
    }
    if (request.page === known?.number) {
      this.attach(known, request)
      return
    }
    if (request.received > 0) {
      refuse(request, CLOSED.stale)
      return
    }
    if (known) this.drop(known, CLOSED.replaced)
    const page: Page = {
      number: request.page,
      link: new Link(message => this.events.message(message as FromPage)),
      socket: null,
      forget: null,
    }
    this.page = page
    this.attach(page, request)
    this.events.opened()
  }

  /** Without a page the message is lost, as it is for a window that is still loading. */
  send(message: ToPage): void {
    this.page?.link.send(message)
  }

  /** Tells the page that there is nothing left to come back to. */
  end(): void {
    this.ended = true
    if (this.page) this.drop(this.page, CLOSED.ended)
    this.page = null
  }

  private attach(page: Page, request: SocketRequest): void {
    if (page.forget) clearTimeout(page.forget)
    page.forget = null
    page.socket?.close(CLOSED.replaced)
    const socket = request.accept({
      message: data => {
        if (page.socket === socket) page.link.take(data)
      },
      closed: () => {
        if (page.socket !== socket) return
        page.socket = null
        page.link.disconnect()
        page.forget = setTimeout(() => this.forget(page), BREAK_MS)
        page.forget.unref()
      },
    })
    page.socket = socket
    // The first message says where the page's own messages carry on.
    socket.send(String(page.link.received))
    page.link.connect(packet => socket.send(packet), request.received)
  }

  private forget(page: Page): void {
    if (this.page !== page) return
    this.page = null
    this.events.lost()
  }

  private drop(page: Page, code: number): void {
    if (page.forget) clearTimeout(page.forget)
    const socket = page.socket
    page.socket = null
    page.link.disconnect()
    socket?.close(code)
  }
}

/** A page that may not connect is told why: a refused request says nothing to its script. */
function refuse(request: SocketRequest, code: number): void {
  request.accept({ message: () => {}, closed: () => {} }).close(code)
}
