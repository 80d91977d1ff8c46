import { useMemo, useState } from 'react'
import { parseDiff } from '../../../shared/git/diff'
import { currentLocale, t } from '../../../shared/i18n'
import type { InstructionsHistoryEntry } from '../../../shared/instructions/repo-instructions'
import { FileHunks } from '../../diff/FileHunks'
import { Icon } from '../../icons/Icon'
import { Spinner } from '../../motion/marks'
import { useAnswer } from './use-answer'

interface HistoryRowProps {
  entry: InstructionsHistoryEntry
  repoPath: string
}

/** One change. Its diff is read anew each time it is opened. */
export function HistoryRow({ entry: { rev, at, message }, repoPath }: HistoryRowProps) {
  const [open, setOpen] = useState(false)
  return (
    <li data-history-rev={rev}>
      <button
        type="button"
        className="instructions-row"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <Icon name={open ? 'down' : 'right'} size={12} />
        <span className="instructions-entry">
          <code className="muted">{rev}</code>
          <span className="clip" title={message}>
            {message}
          </span>
        </span>
        <time className="figures" dateTime={new Date(at).toISOString()}>
          {new Date(at).toLocaleString(currentLocale(), {
            dateStyle: 'medium',
            timeStyle: 'short',
          })}
        </time>
      </button>
      {open && <VersionDiff rev={rev} repoPath={repoPath} />}
    </li>
  )
}

function VersionDiff({ rev, repoPath }: { rev: string; repoPath: string }) {
  const diff = useAnswer(() => window.quorl.repoInstructionsDiff(repoPath, rev))
  const text = diff.kind === 'here' ? diff.value : null
  const files = useMemo(() => parseDiff(text ?? ''), [text])
  return (
    <div className="instructions-diff" data-history-diff={rev}>
      {diff.kind === 'waiting' ? (
        <Spinner />
      ) : text === null ? (
        <p className="failure">{t.instructions.diffFailed}</p>
      ) : (
        files.map(({ path, oldPath, hunks }) => (
          <div key={path}>
            <p>
              {oldPath !== null && (
                <>
                  <code>{oldPath}</code> →{' '}
                </>
              )}
              <code>{path}</code>
            </p>
            <FileHunks hunks={hunks} lang="md" layout="unified" />
          </div>
        ))
      )}
    </div>
  )
}
