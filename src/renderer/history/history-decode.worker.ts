import { decodeQueue } from './history-decode-queue'

const receive = decodeQueue(
  reply => postMessage(reply),
  step => setTimeout(step, 0),
)

addEventListener('message', event => receive(event.data))
