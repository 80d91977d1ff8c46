import type { CommitRow } from '../../../shared/changes'
import { t } from '../../../shared/i18n'
import { Icon } from '../../icons/Icon'
import { useProgressive } from '../../progressive/use-progressive'
import type { CommitDiffView, CommitsView } from '../../store/changes-tab'
import { FileList } from './FileList'
import { ErrorLine, Note } from './messages'

/** A branch that was never brought up to date may be thousands of commits ahead. */
const COMMITS_FIRST = 100

interface CommitRowsProps {
  view: CommitsView
  onlyUnpushed: boolean
  /** By sha. */
  diffs: Readonly<Record<string, CommitDiffView>>
  open: string | null
  onToggle(sha: string, fetch: boolean): void
}

/** One list for both stations, so that its marks and the track's count can't disagree. */
export function CommitRows({ view, onlyUnpushed, diffs, open, onToggle }: CommitRowsProps) {
  if (view.kind === 'loading') return <Note kind="loading">{t.changes.commitsLoading}</Note>
  if (view.kind === 'failed') return <ErrorLine>{t.changes.commitsFailed(view.message)}</ErrorLine>
  if (!view.commits) return <Note kind="notice">{view.notice ?? t.changes.commitsUnlisted}</Note>
  const commits = onlyUnpushed ? view.commits.filter(({ pushed }) => !pushed) : view.commits
  if (commits.length === 0) {
    return <Note kind="empty">{onlyUnpushed ? t.changes.noUnpushed : t.changes.noCommits}</Note>
  }
  return <CommitList commits={commits} diffs={diffs} open={open} onToggle={onToggle} />
}

type CommitListProps = Omit<CommitRowsProps, 'view' | 'onlyUnpushed'> & { commits: CommitRow[] }

function CommitList({ commits, diffs, open, onToggle }: CommitListProps) {
  const drawn = useProgressive(commits.length, COMMITS_FIRST)
  return commits.slice(0, drawn).map(commit => {
    const diff = diffs[commit.sha]
    const isOpen = commit.sha === open
    return (
      <div key={commit.sha}>
        <CommitHead
          commit={commit}
          open={isOpen}
          onPress={() => onToggle(commit.sha, !diff || diff.kind === 'failed')}
        />
        {isOpen && <CommitDiff sha={commit.sha} view={diff} />}
      </div>
    )
  })
}

interface CommitHeadProps {
  commit: CommitRow
  open: boolean
  onPress(): void
}

function CommitHead({ commit, open, onPress }: CommitHeadProps) {
  return (
    <button
      type="button"
      className="changes-row"
      data-diff="commit"
      aria-expanded={open}
      onClick={onPress}
    >
      <Icon name={open ? 'down' : 'right'} size={12} />
      <code className="muted">{commit.short}</code>
      <span className="clip" title={commit.subject}>
        {commit.subject}
      </span>
      {!commit.pushed && <span className="badge">{t.changes.stations.unpushed}</span>}
    </button>
  )
}

function CommitDiff({ sha, view }: { sha: string; view: CommitDiffView | undefined }) {
  return (
    <div className="changes-commit">
      {!view || view.kind === 'loading' ? (
        <Note kind="loading">{t.changes.diffLoading}</Note>
      ) : view.kind === 'failed' ? (
        <ErrorLine>{t.changes.diffFailed(view.message)}</ErrorLine>
      ) : view.files.length === 0 ? (
        <Note kind="empty">{t.changes.emptyCommit}</Note>
      ) : (
        <FileList of={sha} files={view.files} />
      )}
    </div>
  )
}
