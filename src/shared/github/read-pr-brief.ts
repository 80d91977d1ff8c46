import type { Partly } from '../brief'
import { parsePartialJson } from '../partial-json'
import { asList, asName, asRecord } from '../read'
import type { PrBrief } from './pr-brief'

type Fields<T> = { [Name in keyof T]: (value: unknown) => T[Name] | undefined }

/**
 * A page as a model wrote it, or is still writing it. What is missing or of another kind is left out,
 * and the rest can be drawn.
 */
export function readPrBrief(value: unknown): Partly<PrBrief> {
  return readFields<Partly<PrBrief>>(value, {
    summary: text,
    behaviors: listOf({ who: text, before: text, after: text }),
    decisions: listOf({
      headline: text,
      decision: text,
      why: text,
      rejected: listOf({ option: text, reason: text }),
      by: oneOf(['human', 'ai']),
      basis: text,
    }),
    risks: listOf({
      headline: text,
      risk: text,
      revert: text,
      revertible: oneOf(['yes', 'partial', 'no', 'unknown']),
    }),
  })
}

export function parsePartialPrBrief(json: string): Partly<PrBrief> {
  return readPrBrief(parsePartialJson(json))
}

function readFields<T extends object>(value: unknown, fields: Fields<Required<T>>): T {
  const record = asRecord(value)
  const read: Record<string, unknown> = {}
  for (const [name, take] of Object.entries<(value: unknown) => unknown>(fields)) {
    const found = take(record[name])
    if (found !== undefined) read[name] = found
  }
  return read as T
}

const text = (value: unknown) => asName(value) ?? undefined

function oneOf<T extends string>(known: T[]) {
  return (value: unknown) => known.find(one => one === value)
}

/** An entry that says nothing yet is no entry. */
function listOf<T extends object>(fields: Fields<Required<T>>) {
  return (value: unknown): T[] | undefined =>
    Array.isArray(value)
      ? asList(value)
          .map(entry => readFields<T>(entry, fields))
          .filter(entry => Object.keys(entry).length > 0)
      : undefined
}
