export interface UsageWindow {
  key: 'five_hour' | 'seven_day' | 'model'
  /** The model's name; empty for the two fixed windows. */
  name: string
  /** Percent, as received: not rounded, may pass 100. */
  utilization: number
  resetsAt: string | null
}

export interface UsageLimits {
  windows: UsageWindow[]
  fetchedAt: number
  /** Whose figures these are, as far as it was known when asking. */
  orgId: string | null
  subscriptionType: string | null
}

export type UsageRefreshResult = { ok: true } | { ok: false; error: string }
