import { asName, asRecord, asText, asWhole, isOneOf, parseJson } from '../read'

/** How many findings a lens, a rule and a whole review may have. */
export const MAX_FINDINGS = 10

const LENS_KINDS = ['request', 'design', 'premise'] as const

type FindingKind = 'correctness' | (typeof LENS_KINDS)[number] | 'rule'
export type Severity = 'blocking' | 'nit'

export interface Finding {
  /** Who raised it: a lens, or "rule:" and the rule's name. */
  seat: string
  path: string | null
  line: number | null
  kind: FindingKind
  severity: Severity
  body: string
}

const RULE = 'rule:'

export function ruleSeatId(rule: string): string {
  return `${RULE}${rule}`
}

/** Null for a lens. */
export function ruleOfSeat(seat: string): string | null {
  return seat.startsWith(RULE) ? seat.slice(RULE.length) : null
}

/** What a lens found; null for an answer that can't be read, which is never "nothing". */
export function readFindings(answer: string, lens: string): Finding[] | null {
  const items = readItems(answer)
  return items?.map(({ finding }) => ({ ...finding, seat: lens })).slice(0, MAX_FINDINGS) ?? null
}

/** Each rule has a share of its own. What names none of the seat's rules counts for the first. */
export function readRuleFindings(answer: string, rules: string[]): Finding[] | null {
  const items = readItems(answer)
  if (!items) return null
  return rules.flatMap((rule, i) => {
    const own = items
      .filter(item => item.rule === rule || (i === 0 && !rules.includes(item.rule ?? '')))
      .map(({ finding }): Finding => ({ ...finding, kind: 'rule', seat: ruleSeatId(rule) }))
    const blocking = own.filter(isBlocking)
    const nits = own.filter(finding => !isBlocking(finding))
    return [...blocking, ...nits].slice(0, MAX_FINDINGS)
  })
}

export function isBlocking({ severity }: { severity: Severity }): boolean {
  return severity === 'blocking'
}

/** What the verifier keeps of the candidates, which it knows by their numbers from 1. */
export function readVerdicts(answer: string, candidates: Finding[]): Finding[] | null {
  const kept = new Map<number, Finding>()
  const list = listIn(answer, 'keep')
  for (const item of list ?? []) {
    const { id, severity } = asRecord(item)
    const n = wholeOf(id)
    const candidate = n === null ? undefined : candidates[n - 1]
    if (n === null || !candidate || kept.has(n)) continue
    const lowered = severity === 'nit' || (candidate.kind === 'rule' && !isBlocking(candidate))
    const judged = lowered ? 'nit' : 'blocking'
    kept.set(n, { ...candidate, severity: severity === undefined ? candidate.severity : judged })
  }
  return understood(list, [...kept.values()])
}

function readItems(answer: string) {
  const list = listIn(answer, 'findings')
  const items = (list ?? []).flatMap(item => {
    const { path, line, kind, severity, body, rule } = asRecord(item)
    const text = asText(body).trim()
    if (text === '') return []
    const finding = {
      path: asName(path),
      line: wholeOf(line),
      kind: isOneOf(LENS_KINDS, kind) ? kind : ('correctness' as const),
      severity: severity === 'nit' ? ('nit' as const) : ('blocking' as const),
      body: text,
    }
    return { finding, rule: asName(rule) }
  })
  return understood(list, items)
}

/** A list that says something, of which nothing can be used, is no empty list. */
function understood<T>(list: unknown[] | null, read: T[]): T[] | null {
  return list === null || (list.length > 0 && read.length === 0) ? null : read
}

/**
 * From the first brace to the last. Looking for any object that fits would take an example within
 * a sentence ("I would answer {...}") for the answer.
 */
function listIn(answer: string, key: string): unknown[] | null {
  const value = parseJson(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1))
  const list = asRecord(value)[key]
  return Array.isArray(list) ? list : null
}

function wholeOf(value: unknown): number | null {
  return asWhole(typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value, 1)
}
