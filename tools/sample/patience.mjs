import { setTimeout as sleep } from 'node:timers/promises'

/** For the whole sample. What takes longer is shown as far as it is. */
const late = Date.now() + 120_000

/**
 * Waits until the check answers something, and answers that; null when it took too long.
 * @template T
 * @param {() => T | Promise<T>} check
 */
export async function patiently(check, pause = 20) {
  while (Date.now() < late) {
    const found = await check()
    if (found) return found
    await sleep(pause)
  }
  return null
}
