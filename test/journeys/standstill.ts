/** Looks are counted, not time: a machine may be too busy to look, or sleep. */
const LOOKS = 9
const LOOK_MS = 10_000

/**
 * Rejects when `state` has been the same for a minute and a half: whatever a journey still waits for
 * then never comes, and its own patience, for machines that are slow at everything, is much longer.
 * An empty state says that there is nothing to look at.
 */
export function standstill(state: () => Promise<string>, over: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    let last = ''
    let same = 0
    const look = async () => {
      const now = await state()
      same = now !== '' && now === last ? same + 1 : 0
      last = now
      if (same === LOOKS) reject(new Error('Nothing has changed for so long that nothing will'))
    }
    const timer = setInterval(look, LOOK_MS)
    over.addEventListener('abort', () => clearInterval(timer))
  })
}
