import { useEffect, useRef, useState } from 'react'
import type { GithubFilesResult, PrView } from '../../shared/github/github-view'
import { t } from '../../shared/i18n'
import { messageOf, refuse } from '../../shared/result'
import { useProgressive } from '../progressive/use-progressive'
import { ChangedFileRow } from './ChangedFileRow'

/** They fill a screen. */
const FILES_FIRST = 50

interface ChangedFilesProps {
  view: PrView
  /** Its tab is shown. Otherwise it only keeps what it has. */
  active: boolean
  wide: boolean
}

/** Every file of the pull request, each opening to what changed in it. */
export function ChangedFiles({ view, active, wide }: ChangedFilesProps) {
  const { list, retry } = useFileList(view, active)
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set())
  const drawn = useProgressive(list?.ok ? list.files.length : 0, FILES_FIRST)
  if (!active) return null

  const texts = t.github.files
  if (!list) return <p className="note">{texts.loading}</p>
  if (!list.ok) {
    return (
      <div className="github-row" data-github="files-failed">
        <p>
          {texts.failed}: {list.reason}
        </p>
        <button type="button" className="btn" data-github="files-retry" onClick={retry}>
          {t.github.retry}
        </button>
      </div>
    )
  }
  if (list.files.length === 0) return <p className="note">{texts.empty}</p>
  const toggle = (path: string) =>
    setOpened(now => {
      const next = new Set(now)
      if (!next.delete(path)) next.add(path)
      return next
    })
  return (
    <div data-github="files" data-diff-layout={wide ? 'split' : 'unified'}>
      <p className="github-files-head note figures">
        {texts.summary(list.files.length)}
        <span className="pass">+{view.additions}</span>
        <span className="fail">−{view.deletions}</span>
      </p>
      {list.files.slice(0, drawn).map(file => (
        <ChangedFileRow
          key={file.path}
          file={file}
          comments={view.comments.filter(({ path }) => path === file.path).length}
          open={opened.has(file.path)}
          onToggle={() => toggle(file.path)}
          layout={wide ? 'split' : 'unified'}
        />
      ))}
      {list.truncated && <p className="note">{texts.truncated}</p>}
    </div>
  )
}

/** Read when it is first looked at, and again after a push, which the view's numbers tell. */
function useFileList(view: PrView, active: boolean) {
  const [list, setList] = useState<GithubFilesResult | null>(null)
  const [attempt, setAttempt] = useState(0)
  const asked = useRef('')
  const { owner, repo, number, headOid, commits, changedFiles, additions, deletions } = view
  const counts = [commits, changedFiles, additions, deletions].join('/')
  const version = `${headOid}/${counts}#${attempt}`

  useEffect(() => {
    if (!active || asked.current === version) return
    asked.current = version
    setList(null)
    window.quorl
      .githubFiles({ owner, repo, number })
      .catch(error => refuse(messageOf(error)))
      .then(answer => {
        if (asked.current === version) setList(answer)
      })
  }, [active, version, owner, repo, number])

  return { list, retry: () => setAttempt(attempt + 1) }
}
