// First steps of every reader of outside data: what has the wrong shape reads as empty.

/** Undefined for what is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export function asRecord(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : {}
}

export function asList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

export function asText(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

export function asNumber(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

/** A text as it is, also an empty one, else null. */
export function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}

/** A text that says something, else null. */
export function asName(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value : null
}

/** A whole number of at least `min`, else null. */
export function asWhole(value: unknown, min: number): number | null {
  return Number.isInteger(value) && (value as number) >= min ? (value as number) : null
}

export function isOneOf<T>(choices: readonly T[], value: unknown): value is T {
  return choices.includes(value as T)
}
