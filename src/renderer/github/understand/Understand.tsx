import './understand.css'
import { prBriefKey } from '../../../shared/github/pr-brief'
import type { PrTabProps } from '../pr-tabs'
import { PrAskPane } from './PrAskPane'
import { PrBriefPane } from './PrBriefPane'
import { PrShotsPane } from './PrShotsPane'

/** For whoever decides about a pull request without opening the code. */
export function Understand({ view }: PrTabProps) {
  const { owner, repo, number, headOid } = view
  const pr = { owner, repo, number }
  const key = prBriefKey(pr)
  return (
    <div className="understand">
      <PrShotsPane view={view} />
      <PrBriefPane key={`${key} page`} pr={pr} headOid={headOid} />
      <PrAskPane key={`${key} ask`} pr={pr} headOid={headOid} />
    </div>
  )
}
