import { useMemo } from 'react'
import type { GithubRepo } from '../../shared/github/links'
import { t } from '../../shared/i18n'
import { MarkdownBlocks } from '../markdown/Markdown'
import { toBlocks } from '../markdown/to-blocks'

interface ProseProps {
  text: string
  /** "#12" in the text is a number of the repository that is read, not of the open session's. */
  of: GithubRepo
  compact?: boolean
}

/** What somebody wrote on GitHub. */
export function Prose({ text, of: { owner, repo }, compact }: ProseProps) {
  const blocks = useMemo(() => toBlocks(text, { refs: { owner, repo } }), [text, owner, repo])
  return <MarkdownBlocks blocks={blocks} compact={compact} />
}

export function Body(props: ProseProps) {
  return props.text.trim() === '' ? <p className="note">{t.github.noBody}</p> : <Prose {...props} />
}
