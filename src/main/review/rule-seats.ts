import picomatch from 'picomatch'
import { PREMISE_RULE, type RepoRule, rootGlob } from '../../shared/instructions/repo-instructions'

const ALONE = 10
const BUNDLE = 3

/** Whether a rule, or one of several, is about a file. */
export function coveredBy(rules: RepoRule[]): (path: string) => boolean {
  if (rules.some(({ paths }) => paths.length === 0)) return () => true
  const globs = rules.flatMap(({ paths }) => paths.map(rootGlob)).filter(glob => glob !== '')
  return picomatch(globs, { dot: true })
}

/** The rules that a change has to keep, by the seats that check them: the first ones sit alone. */
export function ruleSeats(rules: RepoRule[], touched: string[]): RepoRule[][] {
  const checked = rules
    .filter(({ name, skipReview }) => name !== PREMISE_RULE && !skipReview)
    .filter(rule => rule.paths.length === 0 || touched.some(coveredBy([rule])))
    .sort((a, b) => (a.name < b.name ? -1 : 1))
  const seats = checked.slice(0, ALONE).map(rule => [rule])
  for (let at = ALONE; at < checked.length; at += BUNDLE) seats.push(checked.slice(at, at + BUNDLE))
  return seats
}
