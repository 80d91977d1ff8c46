import { useCallback, useEffect, useState } from 'react'
import type { CardData } from '../../../shared/session/card'
import type { ParallelWork } from '../../../shared/session/parallel-tasks'
import { inOrder } from '../../bridge/in-order'
import { isPeeking } from '../../store/shown-card'
import { useStore } from '../../store/use-store'
import type { SessionActions } from '../session-actions'

/** Nobody tells which tool a running task uses at the moment. */
const PROGRESS_POLL_MS = 2000

/**
 * A session's background work, which no card carries, for as long as somebody looks at it. What has
 * finished by then counts as seen.
 */
export function useParallelWork(card: CardData, actions: SessionActions) {
  const { sessionId: id, backgroundTasks, parallelUnread } = card
  const { loadParallel, markParallelSeen } = actions
  const [work, setWork] = useState<ParallelWork | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const read = useCallback(() => {
    inOrder(`parallel ${id}`, loadParallel(), { answered: setWork, failed: setFailure })
  }, [id, loadParallel])

  const revision = `${backgroundTasks.length}:${parallelUnread}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: again whenever the card tells of a change
  useEffect(read, [revision, read])
  const peeking = useStore(isPeeking)
  // biome-ignore lint/correctness/useExhaustiveDependencies: again whenever the card tells of a change
  useEffect(() => {
    if (!peeking) markParallelSeen().catch(() => {})
  }, [revision, peeking, markParallelSeen])

  const running = (work?.running.length ?? 0) > 0
  useEffect(() => {
    if (!running) return
    const timer = setInterval(read, PROGRESS_POLL_MS)
    return () => clearInterval(timer)
  }, [running, read])

  return { work, failure, read }
}
