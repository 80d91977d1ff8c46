import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DEFAULT_ACCOUNT_ID } from '../../shared/accounts/accounts'
import type { UsageLimits, UsageWindow } from '../../shared/accounts/usage'
import { asList, asName, asNumber, asRecord, asText, isOneOf, textOrNull } from '../../shared/read'

export function usageFileOf(stateDir: string, accountId: string): string {
  return join(stateDir, accountId === DEFAULT_ACCOUNT_ID ? 'usage.json' : `usage-${accountId}.json`)
}

/** The figures of the last run; null when there are none that can be read. */
export function readUsageFile(path: string): UsageLimits | null {
  try {
    return parseUsageFile(JSON.parse(readFileSync(path, 'utf8')))
  } catch {
    return null
  }
}

export function usageFileText({
  windows,
  fetchedAt,
  orgId,
  subscriptionType,
}: UsageLimits): string {
  const rows = windows.map(({ key, name, utilization, resetsAt }) => {
    return { key, name, utilization, resetsAt }
  })
  return `${JSON.stringify({ windows: rows, fetchedAt, orgId, subscriptionType }, null, 2)}\n`
}

function parseUsageFile(value: unknown): UsageLimits | null {
  const { windows, fetchedAt, orgId, subscriptionType } = asRecord(value)
  const at = asNumber(fetchedAt)
  if (!Array.isArray(windows) || at === null) return null
  return {
    windows: asList(windows).flatMap(readWindow),
    fetchedAt: at,
    orgId: textOrNull(orgId),
    subscriptionType: textOrNull(subscriptionType),
  }
}

const KEYS: readonly UsageWindow['key'][] = ['five_hour', 'seven_day', 'model']

function readWindow(row: unknown): UsageWindow[] {
  const { key, name, utilization, resetsAt } = asRecord(row)
  const used = asNumber(utilization)
  if (!isOneOf(KEYS, key) || used === null) return []
  if (key === 'model' && asName(name) === null) return []
  return [{ key, name: asText(name), utilization: used, resetsAt: textOrNull(resetsAt) }]
}
