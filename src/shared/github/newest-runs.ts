import { asList, asRecord, asText } from '../read'

type Check = Record<string, unknown>

/**
 * The checks of a commit, each as its newest run left it. GitHub keeps a run that was cancelled for a
 * second one in the same list. Reads what `gh` lists as well as what GraphQL answers.
 */
export function newestRuns(checks: unknown): Check[] {
  const newest = new Map<string, Check>()
  for (const check of asList(checks).map(asRecord)) {
    const key = keyOf(check)
    const known = newest.get(key)
    if (!known || startOf(check) >= startOf(known)) newest.set(key, check)
  }
  return [...newest.values()]
}

function keyOf(check: Check): string {
  const { workflowRun } = asRecord(check.checkSuite)
  const workflow = check.workflowName ?? asRecord(asRecord(workflowRun).workflow).name
  return JSON.stringify([asText(check.name), asText(workflow), asText(check.context)])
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
