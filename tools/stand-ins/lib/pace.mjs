/** How fast a stand-in lives: 1 (the default) is pleasant to watch, 0 waits for nothing. */
export let pace = Number(process.env.STANDIN_PACE || 1)

/** From now on. @param {number} wanted */
export function setPace(wanted) {
  pace = wanted
}

/**
 * Waits, unless the signal stops it: then it throws the signal's reason.
 * @param {number} ms
 * @param {AbortSignal} [signal]
 */
export function sleep(ms, signal) {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason)
    const stop = () => {
      clearTimeout(timer)
      reject(signal?.reason)
    }
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop)
      resolve(undefined)
    }, ms)
    signal?.addEventListener('abort', stop, { once: true })
  })
}
