import './folder-card.css'
import { memo, useId } from 'react'
import { fmtClock } from '../../shared/accounts/usage'
import { elapsedSince } from '../../shared/elapsed-since'
import { t } from '../../shared/i18n'
import { goesOnLater, isLimitHeld, latestLimitResume } from '../../shared/session/card-rules'
import { resumeText } from '../../shared/session/resume-text'
import { useDropTarget } from '../dnd/use-drag-and-drop'
import { Icon } from '../icons/Icon'
import { PendingMark } from '../icons/PendingMark'
import { Beat, EmberDot, EmberLine, Halo, Rail } from '../motion/marks'
import { RepoName } from '../repo-name/RepoName'
import type { OverviewFolder } from '../store/overview-rows'
import { sessionDrag } from './drop-action'
import { pressToOpen } from './press-to-open'
import type { Grouping } from './use-grouping'

interface FolderCardProps {
  folder: OverviewFolder
  onOpen(key: string): void
  grouping: Grouping
  showRepo?: boolean
}

/** A group of sessions: one card that opens into a list of its own. */
export const FolderCard = memo(Folder, (before, now) => {
  const { folder, ...others } = now
  return (
    Object.entries(others).every(
      ([name, value]) => before[name as keyof typeof others] === value,
    ) &&
    // Whatever a folder says, it says of its cards.
    folder.cards.length === before.folder.cards.length &&
    folder.cards.every((card, index) => card === before.folder.cards[index])
  )
})

function Folder(props: FolderCardProps) {
  const { folder, onOpen, grouping, showRepo = true } = props
  const { key, repo, name, cards, team, teamLive, waiting, elapsedMin } = folder
  const target = { kind: 'folder', repo, groupId: key, team } as const
  const { over, ...handlers } = useDropTarget(sessionDrag, {
    draggingId: grouping.draggingId,
    canAcceptDrop: id => grouping.accepts(id, target),
    onDropItem: id => grouping.drop(id, target),
  })
  const id = useId()
  const look = teamLive ? 'folder running' : waiting > 0 ? 'folder attn' : 'folder'
  return (
    <article
      className={over ? `${look} drop-target` : look}
      data-folder={name}
      data-folder-key={key}
      aria-labelledby={`${id}name ${id}state`}
      {...pressToOpen(() => onOpen(key))}
      {...handlers}
    >
      <TopLine folder={folder} />
      <div className="folder-icon">
        <Icon name="folder" size={28} />
        <span className="folder-count figures">{cards.length}</span>
      </div>
      <div className="folder-name">
        <h2 id={`${id}name`} className="clip" title={name}>
          {name}
        </h2>
        {team && (
          <span className="badge team-badge" data-folder-team="">
            {t.overview.team.badge}
          </span>
        )}
        {showRepo && <RepoName repo={repo} className="card-repo" />}
        <Icon name="right" />
      </div>
      <div id={`${id}state`} className="folder-state figures">
        <FolderState folder={folder} />
        <LimitHeld folder={folder} />
        <span className="muted">{elapsedSince(elapsedMin)}</span>
      </div>
    </article>
  )
}

const isRunning = ({ running, teamLive }: OverviewFolder) => running > 0 || teamLive

function TopLine({ folder }: { folder: OverviewFolder }) {
  if (isRunning(folder)) return <Rail />
  if (folder.aside > 0 && !folder.ciWaiting) return <Rail tone="aside" />
  return folder.background > 0 ? <EmberLine /> : null
}

/** What matters most of its sessions; the first that applies. */
function FolderState({ folder }: { folder: OverviewFolder }) {
  const { running, teamLive, waiting, background, aside, ciWaiting, pending } = folder
  const texts = t.overview.folder
  if (waiting > 0 && !teamLive) {
    return (
      <span className="tone-waiting" data-folder-attn="">
        <Halo /> {texts.waiting} {waiting}
      </span>
    )
  }
  if (isRunning(folder)) {
    return (
      <>
        <span className="tone-running" data-folder-live="">
          <Beat small /> {texts.running} {running > 0 && running}
        </span>
        {waiting > 0 && (
          <>
            <span className="tone-waiting">·</span>
            <span className="tone-waiting" data-folder-attn="">
              {texts.waiting} {waiting}
            </span>
          </>
        )}
      </>
    )
  }
  if (background > 0) {
    return (
      <span className="tone-running">
        <EmberDot /> {texts.background} {background}
      </span>
    )
  }
  if (ciWaiting) return <span className="muted">{t.overview.ciWaiting}</span>
  if (aside > 0) {
    return (
      <span className="tone-aside">
        <Beat small /> {texts.aside} {aside}
      </span>
    )
  }
  return (
    pending > 0 && (
      <span className="tone-pending">
        <PendingMark /> {texts.pending} {pending}
      </span>
    )
  )
}

function LimitHeld({ folder: { cards } }: { folder: OverviewFolder }) {
  const until = latestLimitResume(cards)
  const stopped = cards.find(goesOnLater)
  if (!stopped) return null
  const text =
    until === null
      ? resumeText(stopped, t.overview.triedAgain)
      : t.overview.limitHeld.folder(cards.filter(isLimitHeld).length, fmtClock(until))
  return (
    <span className="muted clip" title={text} data-folder-limit-held="">
      {text}
    </span>
  )
}
