/** The fold marks of every session. No font of the page has them, so the system looks for one. */
const WARM_GLYPHS = '▸▾'

export interface WarmRequest {
  font: string
  text: string
}

type WarmWorker = Pick<Worker, 'postMessage' | 'terminate' | 'onmessage' | 'onerror'>

/**
 * Lets a worker search for those glyphs' font: the first search takes some 25 ms, which the first
 * session opened would otherwise wait for. `spawn`: null where the page can't have workers.
 */
export function warmGlyphs(font: string, spawn: (() => WarmWorker) | null): void {
  if (!spawn) return
  try {
    const worker = spawn()
    const end = () => worker.terminate()
    worker.onmessage = end
    worker.onerror = end
    worker.postMessage({ font, text: WARM_GLYPHS } satisfies WarmRequest)
  } catch {
    // Nothing is lost but those milliseconds.
  }
}
