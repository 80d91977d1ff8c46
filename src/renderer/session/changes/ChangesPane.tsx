import './changes.css'
import { defaultStation, type Station, withListed } from '../../../shared/changes'
import type { Overlap } from '../../../shared/concierge/overlap'
import type { DiffFile } from '../../../shared/git/diff'
import { t } from '../../../shared/i18n'
import { useKeptScroll } from '../../row-memory/use-kept-scroll'
import type { CarryoutView, CommitDiffView, CommitsView } from '../../store/changes-tab'
import { CommitRows } from './CommitRows'
import { FileList } from './FileList'
import { ErrorLine, Note } from './messages'
import { OverlapLines } from './OverlapLines'
import { PlaceLine } from './PlaceLine'
import { PrRows } from './PrRows'
import { Track } from './Track'

interface ChangesPaneProps {
  sessionId: string
  /** Uncommitted changes; null until read. */
  files: DiffFile[] | null
  error: string | null
  notice: string | null
  carryout: CarryoutView
  commits: CommitsView
  commitDiffs: Readonly<Record<string, CommitDiffView>>
  station: Station | null
  commitOpen: string | null
  overlap: Overlap | null
  onSelectStation(station: Station): void
  onToggleCommit(sha: string, fetch: boolean): void
}

type LocalStationProps = Pick<ChangesPaneProps, 'files' | 'error' | 'notice'>

/** What a session has changed, and how far that has come on its way out of the worktree. */
export function ChangesPane(props: ChangesPaneProps) {
  const { carryout: view, overlap, onSelectStation } = props
  const listed = props.error === null ? props.files : null
  const carryout = view.kind === 'ready' ? withListed(view.carryout, listed) : null
  const station = carryout
    ? (props.station ?? defaultStation(carryout))
    : stationInGit(listed, props.commits)
  const pane = useKeptScroll<HTMLDivElement>(`changes:${station}`)
  return (
    <div ref={pane} className="session-pane changes-pane" data-pane="changes">
      <div className="changes">
        {overlap && <OverlapLines overlap={overlap} />}
        {view.kind !== 'absent' && <PlaceLine sessionId={props.sessionId} asOf={view} />}
        {carryout ? (
          <Track carryout={carryout} active={station} onSelect={onSelectStation} />
        ) : (
          <TrackStatus view={view} />
        )}
        <div>
          {station === 'local' && <LocalStation {...props} />}
          {(station === 'commits' || station === 'unpushed') && (
            <CommitRows
              view={props.commits}
              onlyUnpushed={station === 'unpushed'}
              diffs={props.commitDiffs}
              open={props.commitOpen}
              onToggle={props.onToggleCommit}
            />
          )}
          {station === 'pr' && carryout && <PrRows {...carryout} />}
        </div>
      </div>
    </div>
  )
}

/** GitHub may take long to answer. Until then, the commits stand where they will stand after it. */
function stationInGit(listed: DiffFile[] | null, view: CommitsView): Station {
  const commits = view.kind === 'ready' ? view.commits : null
  if (listed?.length !== 0 || !commits?.length) return 'local'
  return commits.every(({ pushed }) => pushed) ? 'commits' : 'unpushed'
}

/** What stands in place of the track. A session without a worktree has nothing to carry out. */
function TrackStatus({ view }: { view: CarryoutView }) {
  if (view.kind === 'loading') {
    return (
      <Note kind="loading" name="track-status">
        {t.changes.checking}
      </Note>
    )
  }
  if (view.kind !== 'failed') return null
  return (
    <ErrorLine name="track-status">
      {t.changes.carryFailed} {view.message}
    </ErrorLine>
  )
}

function LocalStation({ files, error, notice }: LocalStationProps) {
  if (error !== null) return <ErrorLine>{t.changes.diffFailed(error)}</ErrorLine>
  return (
    <>
      {notice !== null && <Note kind="notice">{notice}</Note>}
      {files === null ? (
        <Note kind="loading">{t.changes.diffLoading}</Note>
      ) : (
        <>
          <FileList of="local" files={files} />
          {files.length === 0 && <Note kind="empty">{t.changes.noLocal}</Note>}
        </>
      )}
    </>
  )
}
