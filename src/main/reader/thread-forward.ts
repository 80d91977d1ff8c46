import type { ReadMessage } from '../../shared/reader/reader-spec'
import type { ReadStop } from '../../shared/reader/transcript'
import { Stop } from './stop'

const MAX_JUMPS = 80
/** How often a view that stands still is asked again. */
const MAX_STALLS = 2

interface Forward {
  /** The posts at the beginning of the thread. */
  first: ReadMessage[]
  /** How many there should be, or null when the screen doesn't say it. */
  expected: number | null
  /** The post that the link names. */
  named: string | null
  /** Asks the screen for one post, and answers what is there then. */
  jump(ask: string, latest: string): Promise<ReadMessage[]>
  isLate(): boolean
}

/**
 * Reads a thread to its end. Nothing scrolls from outside, and a time that no post has leads back to
 * the start: the way forward is a jump to the last post seen, under which the next ones are drawn.
 */
export async function forward(thread: Forward) {
  const posts = [thread.first]
  const added: number[] = []
  const seen = new Set(thread.first.map(({ ts }) => ts))
  const stopped = await readOn(thread, seen, batch => {
    const before = seen.size
    for (const { ts } of batch) seen.add(ts)
    posts.push(batch)
    added.push(seen.size - before)
  })
  const { expected } = thread
  // Counts only: whose words these are, no log has to know.
  console.log(
    `[reader] jumps ${added.length} (${added.join(' ')}), read ${seen.size}, expected ${expected ?? 'unknown'}, stop ${stopped ?? 'none'}`,
  )
  return { posts, stopped }
}

async function readOn(
  { first, expected, named, jump, isLate }: Forward,
  seen: ReadonlySet<string>,
  keep: (batch: ReadMessage[]) => void,
): Promise<ReadStop | null> {
  let latest = first.at(-1)?.ts
  if (latest === undefined) return null
  const hasNamed = () => named === null || seen.has(named)
  let stalls = 0
  for (let jumps = 0; ; jumps++) {
    if (expected !== null && seen.size >= expected && hasNamed()) return null
    if (jumps === MAX_JUMPS) return 'jumps'
    if (isLate()) return 'timeout'
    // A later place that surely exists draws everything on the way to it.
    const ahead = stalls > 0 && named !== null && !hasNamed() && Number(named) > Number(latest)
    let batch: ReadMessage[]
    try {
      batch = await jump(ahead ? named : latest, latest)
    } catch (error) {
      if (error instanceof Stop && error.reason === 'timeout') return 'timeout'
      throw error
    }
    keep(batch)
    const last = batch.at(-1)?.ts
    if (last !== undefined && Number(last) > Number(latest)) {
      latest = last
      stalls = 0
      continue
    }
    stalls++
    if (expected === null && hasNamed()) return null
    if (stalls > MAX_STALLS) return 'stalled'
  }
}
