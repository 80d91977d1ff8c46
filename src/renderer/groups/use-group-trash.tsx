import { type ReactNode, useRef, useState } from 'react'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { CardData } from '../../shared/session/card'
import { isBurning } from '../../shared/session/card-rules'
import { DangerModal } from '../modal/DangerModal'
import { useToast } from '../toast/Toasts'

export interface TrashedGroup {
  groupId: string
  name: string
  cards: CardData[]
  team: boolean
}

/**
 * Asks before a whole group goes to the trash. Whoever opens it from a menu keeps the dialog when the
 * menu has gone.
 */
export function useGroupTrash(group: TrashedGroup): { open(): void; dialog: ReactNode } {
  const notify = useToast()
  const [confirming, setConfirming] = useState(false)
  /** Files that won't come back; null while that isn't known of every session. */
  const [uncommitted, setUncommitted] = useState<number | null>(null)
  const openings = useRef(0)
  const live = movedCards(group.cards)

  const open = () => {
    const opening = ++openings.current
    setConfirming(true)
    setUncommitted(null)
    const asked = live.map(card => window.quorl.uncommittedFiles(card.sessionId).catch(() => null))
    Promise.all(asked).then(counts => {
      if (opening === openings.current) setUncommitted(sumOf(counts))
    })
  }
  const close = () => setConfirming(false)
  const run = () => {
    close()
    const fail = (reason: string) => notify('error', t.overview.trashGroup.failed(reason))
    window.quorl.trashGroup(group.groupId).then(
      result => {
        if (!result.ok) fail(result.reason)
      },
      (error: unknown) => fail(messageOf(error)),
    )
  }

  return {
    open,
    dialog: confirming && (
      <GroupTrashDialog
        group={group}
        live={live}
        uncommitted={uncommitted}
        onRun={run}
        onClose={close}
      />
    ),
  }
}

/** Those still starting are discarded, not moved. */
function movedCards(cards: CardData[]): CardData[] {
  return cards.filter(card => !card.removing && card.state !== 'starting')
}

function sumOf(counts: (number | null)[]): number | null {
  return counts.reduce((sum, count) => (sum === null || count === null ? null : sum + count), 0)
}

interface GroupTrashDialogProps {
  group: TrashedGroup
  live: CardData[]
  uncommitted: number | null
  onRun(): void
  onClose(): void
}

function GroupTrashDialog({ group, live, uncommitted, onRun, onClose }: GroupTrashDialogProps) {
  const running = live.filter(isBurning).length
  const texts = t.overview.trashGroup
  return (
    <DangerModal
      name="group-trash"
      title={texts.title(group.name)}
      run={texts.run}
      onRun={onRun}
      onClose={onClose}
    >
      <p data-group-trash="count">{texts.message(live.length)}</p>
      {running > 0 && <p data-group-trash="running">{texts.running(running)}</p>}
      {uncommitted !== null && uncommitted > 0 && (
        <p className="tone-waiting" data-group-trash="uncommitted">
          {t.pending.remove.uncommitted(uncommitted)}
        </p>
      )}
      {group.team && <p>{texts.team}</p>}
    </DangerModal>
  )
}
