import { t } from '../../shared/i18n'
import { onOneLine } from '../../shared/outside-text'
import { Heading } from './Heading'
import { Body } from './Prose'
import type { PrTabProps } from './pr-tabs'

/** What the pull request says of itself. */
export function Summary({ view }: PrTabProps) {
  const { title, author, headRef, baseRef, commits, changedFiles, body } = view
  return (
    <div data-github="summary">
      <Heading title={title}>
        <span>{t.github.opened(author)}</span>
        <span>
          <code>{onOneLine(headRef)}</code> → <code>{baseRef}</code>
        </span>
        <span>{t.github.stats(commits, changedFiles)}</span>
      </Heading>
      <Body text={body} of={view} />
    </div>
  )
}
