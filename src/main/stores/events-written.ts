/** Events on their way into any history. */
const onTheirWay = new Set<Promise<unknown>>()

export function noteEvent(written: Promise<unknown>): void {
  const settled: Promise<unknown> = written.catch(() => {}).then(() => onTheirWay.delete(settled))
  onTheirWay.add(settled)
}

/**
 * Settles once every event so far is in its history, or has failed to get there. A file that says that
 * a letter was sent waits for it: killed in between, the next start would never send it.
 */
export async function eventsWritten(): Promise<void> {
  await Promise.all(onTheirWay)
}
