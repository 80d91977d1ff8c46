// The local frame puts this script into the page before the page's own. It is the bridge that
// a desktop frame would bring, and draws what a desktop would draw.

import type { FromPage, ToPage } from '../../shared/frame/messages'
import { buildBridge } from '../bridge'
import { connectFrame } from './connection'
import { guardPage } from './guards'
import { Overlays } from './overlays'

type Listener = (...args: unknown[]) => void

const answers = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
const listeners = new Map<string, Set<Listener>>()
let calls = 0

const tell: (message: FromPage) => void = connectFrame(take)
const overlays = new Overlays(tell)

const bridge = buildBridge({
  invoke(channel, args) {
    calls += 1
    const id = calls
    return new Promise((resolve, reject) => {
      answers.set(id, { resolve, reject })
      tell(['call', id, channel, args])
    })
  },
  send: (channel, args) => tell(['send', channel, args]),
  on(channel, listener) {
    // A wrapper of its own: the same listener may subscribe twice and unsubscribe once.
    const run: Listener = (...args) => listener(...args)
    const all = listeners.get(channel) ?? new Set()
    listeners.set(channel, all.add(run))
    return () => {
      all.delete(run)
    }
  },
  // A page in a browser isn't told where a file lies.
  pathForFile: () => '',
})

Object.defineProperty(window, 'quorl', { value: Object.freeze(bridge), enumerable: true })
guardPage(tell)

function take(message: ToPage): void {
  switch (message[0]) {
    case 'answer':
      answers.get(message[1])?.resolve(message[2])
      answers.delete(message[1])
      break
    case 'failure':
      answers.get(message[1])?.reject(new Error(message[2]))
      answers.delete(message[1])
      break
    case 'push':
      for (const listener of [...(listeners.get(message[1]) ?? [])]) {
        // One listener's fault is reported like any other and keeps nobody else from hearing.
        try {
          listener(...message[2])
        } catch (error) {
          reportError(error)
        }
      }
      break
    case 'draw':
      overlays.draw(message[1])
      break
    case 'remove':
      overlays.remove(message[1])
      break
    case 'listing':
      overlays.list(message[1], message[2])
      break
    case 'badge':
      document.documentElement.dataset.frameBadge = message[1]
      document.title = message[1] ? `(${message[1]}) Vantrel` : 'Vantrel'
      break
    case 'front':
      window.focus()
      break
  }
}
