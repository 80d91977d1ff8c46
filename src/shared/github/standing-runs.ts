import { asList, asRecord, asText } from '../read'

type Check = Record<string, unknown>

/**
 * The checks of a commit as they stand. GitHub lists every run of each: `on: [push, pull_request]`
 * starts two, where one may fail and the other be skipped, and one may have been cancelled for the
 * other. Of each event the newest run counts; one that was skipped or cancelled says nothing beside
 * one that ran.
 */
export function standingRuns(checks: unknown): Check[] {
  const byName = groupBy(asList(checks).map(asRecord), check =>
    JSON.stringify([asText(check.name), workflowOf(check), asText(check.context)]),
  )
  return byName.flatMap(runs => {
    const ran = runs.filter(run => !isOneOf(run, 'SKIPPED', 'CANCELLED'))
    if (ran.length > 0) return groupBy(ran, eventOf).map(newestOf)
    const cancelled = runs.filter(run => isOneOf(run, 'CANCELLED'))
    return [newestOf(cancelled.length > 0 ? cancelled : runs)]
  })
}

/** The name of the workflow that a check belongs to; empty for what others report. */
export function workflowOf(check: Check): string {
  return asText(check.workflowName) || asText(asRecord(runOf(check).workflow).name)
}

const runOf = (check: Check) => asRecord(asRecord(check.checkSuite).workflowRun)
const eventOf = (check: Check) => asText(runOf(check).event)

function isOneOf({ conclusion }: Check, ...conclusions: string[]): boolean {
  return conclusions.includes(asText(conclusion))
}

function groupBy(checks: Check[], keyOf: (check: Check) => string): Check[][] {
  const groups = new Map<string, Check[]>()
  for (const check of checks) {
    const group = groups.get(keyOf(check))
    if (group) group.push(check)
    else groups.set(keyOf(check), [check])
  }
  return [...groups.values()]
}

function newestOf(runs: Check[]): Check {
  return runs.reduce((newest, run) => (startOf(run) >= startOf(newest) ? run : newest))
}

/**
 * One that waits for its turn hasn't started: `gh` then tells the year 1, and GraphQL nothing. One that
 * was cancelled while it waited never will, and says least of all.
 */
function startOf(check: Check): number {
  const started = Date.parse(asText(check.startedAt))
  if (started > 0) return started
  return check.status === 'COMPLETED' ? 0 : Number.POSITIVE_INFINITY
}
