import { unpackScreenHistory } from '../../shared/session/screen-history'
import { HistoryDecoder } from './history-decoder'
import { HistoryPrefetch } from './history-prefetch'

export function makePrefetch(): HistoryPrefetch {
  const decoder = new HistoryDecoder(typeof Worker === 'undefined' ? null : startWorker)
  return new HistoryPrefetch({
    fetch: id => window.quorl.historyPacked(id),
    decode: (bytes, signal) => decoder.decode(bytes, signal),
    decodeHere: unpackScreenHistory,
  })
}

function startWorker(): Worker {
  return new Worker(new URL('./history-decode.worker.ts', import.meta.url), { type: 'module' })
}
