import { useMemo } from 'react'
import type { GithubRepo } from '../../shared/github/links'
import { t } from '../../shared/i18n'
import { Markdown } from '../markdown/Markdown'

interface ProseProps {
  text: string
  /** "#12" in the text is a number of the repository that is read, not of the open session's. */
  of: GithubRepo
  compact?: boolean
}

/** What somebody wrote on GitHub. */
export function Prose({ text, of: { owner, repo }, compact }: ProseProps) {
  // The same one as long as it says the same: another would be read anew.
  const refs = useMemo(() => ({ owner, repo }), [owner, repo])
  return <Markdown text={text} refs={refs} compact={compact} />
}

export function Body(props: ProseProps) {
  return props.text.trim() === '' ? <p className="note">{t.github.noBody}</p> : <Prose {...props} />
}
