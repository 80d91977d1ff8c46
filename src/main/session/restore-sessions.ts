import type { SessionRuntime } from './runtime'

/** Logs held in memory at once: each can be tens of megabytes. */
const AT_ONCE = 4

/**
 * Takes up the histories at start. A session whose history can't be taken up starts without it; it
 * never keeps the others from starting. `atWork`: those that had something in the background.
 */
export async function restoreSessions(
  sessions: SessionRuntime[],
  atWork: ReadonlySet<string> = new Set(),
): Promise<void> {
  const waiting = [...sessions]
  const restoreNext = async () => {
    for (let session = waiting.shift(); session; session = waiting.shift()) {
      try {
        await session.restore({ inBackground: atWork.has(session.record.id) })
        session.syncCard()
      } catch (error) {
        console.error(`could not restore session ${session.record.id}`, error)
      }
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, restoreNext))
}
