import { useEffect, useRef } from 'react'
import type { Criterion, LinkedIssue } from '../../shared/github/github-view'
import { githubPrUrl } from '../../shared/github/links'
import { t } from '../../shared/i18n'
import { useProgressive } from '../progressive/use-progressive'
import { useProgressiveParts } from '../progressive/use-progressive-parts'
import { Heading } from './Heading'
import { IssueComments, IssueFacts, Labels } from './IssuePage'
import { Body, CHARS_FIRST, Prose, sizeOf } from './Prose'
import type { PrTabProps } from './pr-tabs'
import type { HandOver } from './use-hand-over'

/** The issues that the pull request closes, with what each of them asks for. */
export function LinkedIssues({ view, issue: entered, comment, handOver }: PrTabProps) {
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // The tree of comments goes to a comment by itself.
    if (entered === null || comment !== null) return
    list.current?.querySelector(`[data-gh-issue="${entered}"]`)?.scrollIntoView({ block: 'start' })
  }, [entered, comment])
  const { issues } = view
  const drawn = Math.max(
    useProgressiveParts(issues.map(sizeOf), CHARS_FIRST),
    issues.findIndex(({ number }) => number === entered) + 1,
  )
  return (
    <div ref={list} data-github="issues">
      {issues.slice(0, drawn).map(issue => (
        <IssueSection
          key={issue.number}
          issue={issue}
          target={issue.number === entered ? comment : null}
          handOver={handOver}
        />
      ))}
    </div>
  )
}

const CRITERIA_FIRST = 50

interface IssueSectionProps {
  issue: LinkedIssue
  target: string | null
  handOver: HandOver | null
}

function IssueSection({ issue, target, handOver }: IssueSectionProps) {
  const { number, criteria, otherPrs } = issue
  const texts = t.github.criteria
  const drawn = useProgressive(criteria.length, CRITERIA_FIRST)
  const found = criteria.filter(({ proof }) => proof !== null).length
  return (
    <section className="github-issue" data-gh-issue={number}>
      <Heading title={issue.title} state={issue.state}>
        <span className="mono">#{number}</span>
        <IssueFacts issue={issue} />
        {criteria.length > 0 && (
          <span data-github="criteria-count">{texts.heading(found, criteria.length)}</span>
        )}
        <Labels labels={issue.labels} />
      </Heading>
      <Body text={issue.body} of={issue} />
      {criteria.length > 0 && (
        <>
          <h4>{texts.title}</h4>
          <ul className="github-criteria" data-github="criteria">
            {criteria.slice(0, drawn).map((criterion, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a criterion is its place in the list
              <CriterionRow key={at} criterion={criterion} issue={issue} />
            ))}
          </ul>
        </>
      )}
      {otherPrs.length > 0 && (
        <p className="note github-row" data-github="other-prs">
          {t.github.otherPrs}
          {otherPrs.map(pr => (
            <a key={pr} href={githubPrUrl(issue.owner, issue.repo, pr)}>
              #{pr}
            </a>
          ))}
        </p>
      )}
      <IssueComments issue={issue} target={target} handOver={handOver} />
    </section>
  )
}

function CriterionRow({ criterion, issue }: { criterion: Criterion; issue: LinkedIssue }) {
  const { text, checked, proof } = criterion
  const { found, missing } = t.github.criteria
  return (
    <li
      data-github-criterion={proof === null ? 'missing' : 'found'}
      data-github-checked={checked ? '' : undefined}
    >
      <i className={checked ? 'github-box checked' : 'github-box'} />
      <div>
        <Prose text={text} of={issue} compact />
        {proof !== null && (
          <blockquote className="note">
            <Prose text={proof} of={issue} compact />
          </blockquote>
        )}
      </div>
      <span className={proof === null ? 'note hold' : 'note pass'}>
        {proof === null ? missing : found}
      </span>
    </li>
  )
}
