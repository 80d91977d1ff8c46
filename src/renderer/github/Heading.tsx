import type { ReactNode } from 'react'
import type { IssueView } from '../../shared/github/github-view'
import { t } from '../../shared/i18n'

interface HeadingProps {
  title: string
  state?: IssueView['state']
  /** What else is to be known of it, each in an element of its own. */
  children: ReactNode
}

/** Begins what is read like a page: a pull request's description, or an issue. */
export function Heading({ title, state, children }: HeadingProps) {
  return (
    <header className="github-heading">
      <h3>{title}</h3>
      <div className="note">
        {state && (
          <span
            className={`github-chip ${state === 'open' ? 'pass' : ''}`}
            data-github-state={state}
          >
            {t.github.issueState[state]}
          </span>
        )}
        {children}
      </div>
    </header>
  )
}
