import type { IssueView } from '../../shared/github/github-view'
import { t } from '../../shared/i18n'
import { CommentTree } from './CommentTree'
import { Heading } from './Heading'
import { Body } from './Prose'
import type { HandOver } from './use-hand-over'

interface IssuePageProps {
  issue: IssueView
  /** The comment whose link was pressed. */
  target: string | null
  handOver: HandOver | null
}

/** An issue that no pull request closes. */
export function IssuePage({ issue, target, handOver }: IssuePageProps) {
  return (
    <div data-github="issue">
      <Heading title={issue.title} state={issue.state}>
        <IssueFacts issue={issue} />
        <Labels labels={issue.labels} />
      </Heading>
      <Body text={issue.body} of={issue} />
      <IssueComments issue={issue} target={target} handOver={handOver} />
    </div>
  )
}

export function IssueFacts({ issue: { author, assignees } }: { issue: IssueView }) {
  return (
    <>
      <span>{t.github.opened(author)}</span>
      {assignees.length > 0 && <span>{t.github.assigned(assignees.join(', '))}</span>}
    </>
  )
}

export function Labels({ labels }: { labels: string[] }) {
  return labels.map(label => (
    <span key={label} className="badge">
      {label}
    </span>
  ))
}

export function IssueComments({ issue, target, handOver }: IssuePageProps) {
  return (
    <>
      <h4 data-github="comments-heading">{t.github.commentsHeading(issue.comments.length)}</h4>
      <CommentTree item={issue} target={target} handOver={handOver} />
    </>
  )
}
