import { isBlocking } from '../../shared/review/findings'
import { type Outcome, type ReviewEntry, readReviewEntry } from '../../shared/review/log-entry'
import { countOutcomes } from '../../shared/review/stats'
import type { OutcomeCounts } from '../../shared/team/member-run'
import type { GhClient } from '../github/gh-client'
import type { ThreadFact } from '../github/pr-readers'
import { JsonFile, listUnder } from '../stores/json-file'

type Deps = Pick<GhClient, 'threadFacts' | 'changedFiles' | 'prReviews'>

/** `ai-review-log.json`: every review that ran, and what became of its findings. */
export class AiReviewLog {
  private readonly file: JsonFile
  private entries: ReviewEntry[] = []

  constructor(
    path: string,
    private readonly gh: Deps,
  ) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    this.entries = listUnder(value, 'reviews').flatMap(row => readReviewEntry(row) ?? [])
  }

  all(): ReviewEntry[] {
    return this.entries
  }

  async add(entry: ReviewEntry): Promise<void> {
    this.entries.push(entry)
    await this.write()
  }

  /**
   * Looks what became of a pull request's findings. Answers it by reviewed commit; nothing when
   * GitHub can't be read, and then the findings stay as they are.
   */
  async settle(repoPath: string, pr: number): Promise<Map<string, OutcomeCounts>> {
    const reviews = this.entries.filter(one => one.pr === pr && one.repoPath === repoPath)
    const posted = reviews.filter(({ findings }) => findings.some(isBlocking))
    const counts = new Map<string, OutcomeCounts>()
    if (posted.length === 0) return counts
    try {
      const ids = posted.flatMap(({ findings }) => findings.flatMap(one => one.threadId ?? []))
      const [facts, { headOid }] = await Promise.all([
        this.gh.threadFacts(repoPath, ids),
        this.gh.prReviews(repoPath, pr),
      ])
      const byId = new Map(facts.map(fact => [fact.id, fact]))
      const changed = new Map<string, string[]>()
      for (const { commit } of posted) {
        if (commit === headOid || changed.has(commit)) continue
        changed.set(commit, await this.gh.changedFiles(repoPath, commit, headOid))
      }
      // Only now: a failure half-way must leave all of them as they were.
      for (const { commit, findings } of posted) {
        for (const finding of findings.filter(isBlocking)) {
          const fact = byId.get(finding.threadId ?? '')
          finding.outcome = outcomeOf(fact, changed.get(commit) ?? [])
        }
      }
    } catch (error) {
      console.warn(`Could not read what became of the findings on PR #${pr}`, error)
      return counts
    }
    for (const { commit } of posted) {
      const ofCommit = posted.filter(one => one.commit === commit).flatMap(one => one.findings)
      counts.set(commit, countOutcomes(ofCommit.filter(isBlocking).map(one => one.outcome)))
    }
    await this.write()
    return counts
  }

  /** What the last run of the application left open, but for what somebody still looks after. */
  async settleLeftovers(carries: (repoPath: string, pr: number) => boolean): Promise<void> {
    const open = this.entries.filter(({ findings }) =>
      findings.some(one => one.threadId !== null && one.outcome === null),
    )
    const prs = new Map(open.map(({ repoPath, pr }) => [`${pr} ${repoPath}`, { repoPath, pr }]))
    for (const { repoPath, pr } of prs.values()) {
      if (!carries(repoPath, pr)) await this.settle(repoPath, pr)
    }
  }

  /** Statistics never stop a review. */
  private async write(): Promise<void> {
    try {
      await this.file.write({ reviews: this.entries })
    } catch (error) {
      console.warn('Could not write ai-review-log.json', error)
    }
  }
}

function outcomeOf(fact: ThreadFact | undefined, changed: string[]): Outcome {
  if (!fact) return 'unknown'
  if (!fact.resolved) return 'left'
  // GitHub never calls a thread on a whole file outdated.
  const fixed = fact.outdated || (fact.line === null && changed.includes(fact.path))
  return fixed ? 'fixed' : 'reasoned'
}
