import { useMemo, useState } from 'react'
import type { GithubRepo } from '../../shared/github/links'
import { t } from '../../shared/i18n'
import { shorten } from '../../shared/long-text'
import { groupDigits } from '../../shared/numbers'
import { Markdown } from '../markdown/Markdown'

/** Nearly everything is shorter. A hundred comments of GitHub's own limit would hold the window up. */
const LONGEST = 10_000
/** Drawn at once where many texts stand below each other. Most conversations are shorter. */
export const CHARS_FIRST = 20_000

/** How many characters of it are drawn. */
export function sizeOf({ body }: { body: string }): number {
  return Math.min(body.length, LONGEST)
}

interface ProseProps {
  text: string
  /** "#12" in the text is a number of the repository that is read, not of the open session's. */
  of: GithubRepo
  compact?: boolean
}

/** What somebody wrote on GitHub; of a huge text the head, until more is asked for. */
export function Prose({ text, of: { owner, repo }, compact }: ProseProps) {
  // The same one as long as it says the same: another would be read anew.
  const refs = useMemo(() => ({ owner, repo }), [owner, repo])
  const [whole, setWhole] = useState(false)
  const hidden = text.length - LONGEST
  if (hidden <= 0) return <Markdown text={text} refs={refs} compact={compact} />
  const { more, less } = t.chat.longText
  return (
    <div>
      <Markdown text={whole ? text : shorten(text, LONGEST)} refs={refs} compact={compact} />
      <button
        type="button"
        className="btn quiet small"
        aria-expanded={whole}
        data-github="more"
        onClick={() => setWhole(!whole)}
      >
        {whole ? less : more(groupDigits(hidden))}
      </button>
    </div>
  )
}

export function Body(props: ProseProps) {
  return props.text.trim() === '' ? <p className="note">{t.github.noBody}</p> : <Prose {...props} />
}
