import { setTimeout as sleep } from 'node:timers/promises'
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
  for (let n = 1; ; n++) {
    try {
      return await post(review)
    } catch (error) {
      if (n === TRIES || !isLostWay(error)) throw error
      await wait(n * PAUSE_MS, signal)
      const landed = (await posted())?.filter(id => !known.includes(id)) ?? []
      if (landed.length > 0) return landed
    }
  }
}
