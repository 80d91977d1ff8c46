import { setTimeout as sleep } from 'node:timers/promises'
import { t } from '../../shared/i18n'
import { isLostWay } from '../github/lost-way'
import type { AiReviewPost } from '../github/send-review'

const TRIES = 3
const PAUSE_MS = 10_000

export interface PostPorts {
  post(review: AiReviewPost): Promise<string[]>
  /** The threads of the review that is on the commit already; null without one. */
  posted(): Promise<string[] | null>
  wait?(ms: number, signal: AbortSignal): Promise<unknown>
}

/**
 * Answers the ids of the threads. A lost answer doesn't mean a lost review, so before each further
 * try GitHub is asked for it. `known` are threads of earlier reviews.
 */
export async function postReview(
  review: AiReviewPost,
  known: string[],
  signal: AbortSignal,
  { post, posted, wait = (ms, signal) => sleep(ms, undefined, { signal }) }: PostPorts,
): Promise<string[]> {
  const landed = async () => {
    const ids = (await posted())?.filter(id => !known.includes(id)) ?? []
    return ids.length > 0 ? ids : null
  }
  for (let n = 1; ; n++) {
    try {
      const ids = await post(review)
      // Without its threads, a review with findings would read as one without.
      if (ids.length === review.threads.length) return ids
    } catch (error) {
      if (n === TRIES || !isLostWay(error)) throw error
      await wait(n * PAUSE_MS, signal)
      const ids = await landed()
      if (ids) return ids
      continue
    }
    const ids = await landed()
    if (!ids) throw new Error(t.aiReview.skip.noId)
    return ids
  }
}
