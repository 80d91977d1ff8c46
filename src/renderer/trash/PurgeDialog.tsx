import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { t } from '../../shared/i18n'
import type { TrashSnapshot } from '../../shared/trash'
import { DangerModal } from '../modal/DangerModal'
import { RemoveTarget } from '../session-remove/RemoveTarget'
import { useStore } from '../store/use-store'
import { sessionsIn } from './find-session'
import { type Asked, wordsOf } from './trash-words'

const NONE: TrashSnapshot['items'] = []

interface PurgeDialogProps {
  asked: Asked
  onRun(): void
  onClose(): void
}

/** The one question before sessions are deleted for good, with its size. It closes when none is left. */
export function PurgeDialog({ asked, onRun, onClose }: PurgeDialogProps) {
  const items = useStore(state => state.trash?.items ?? NONE)
  const words = wordsOf(asked, items)
  const commits = useOwnCommits(words?.sessionIds ?? [])
  const keepFiles = sessionsIn(items).filter(
    ({ sessionId, keepsFolder }) => keepsFolder && words?.sessionIds.includes(sessionId),
  ).length
  const isOver = words === null
  const close = useEffectEvent(onClose)
  // At once: what comes to the trash next was never asked about.
  useLayoutEffect(() => {
    if (isOver) close()
  }, [isOver])
  if (!words) return null
  return (
    <DangerModal
      name={`trash-${asked.kind}`}
      title={words.title}
      run={words.run}
      known={commits !== undefined}
      onRun={onRun}
      onClose={onClose}
    >
      {words.target && <RemoveTarget {...words.target} />}
      <p>{words.message}</p>
      {!!commits && (
        <p className="tone-waiting" data-trash="commits">
          {t.trash.ownCommits(commits)}
        </p>
      )}
      {keepFiles > 0 && (
        <p className="tone-waiting" data-trash="files">
          {t.trash.lastFiles(keepFiles)}
        </p>
      )}
    </DangerModal>
  )
}

/** Undefined while it isn't known, null where git can't tell. */
function useOwnCommits(sessionIds: string[]): number | null | undefined {
  const [commits, setCommits] = useState<number | null>()
  const ids = sessionIds.join(' ')
  useEffect(() => {
    let wanted = true
    setCommits(undefined)
    window.quorl
      .trashCommits(ids.split(' '))
      .catch(() => null)
      .then(count => wanted && setCommits(count))
    return () => {
      wanted = false
    }
  }, [ids])
  return commits
}
