import { proseLines } from '../fenced-text'
import type { Criterion } from './github-view'

/**
 * Between the lowest score of criteria that were met (0.28) and the highest of those that were not
 * (0.13) in a pull request that was measured.
 */
const PROOF_SCORE = 0.2
const LEAST_WEIGHT = 4
const SHORTEST_PROOF = 6
/** Nobody writes so many, except to have every one of them compared with every line. */
const MOST_CRITERIA = 500

/** They stand in almost any Japanese sentence. */
const COMMON = new Set([
  'する',
  'こと',
  'ない',
  'した',
  'ある',
  'いる',
  'れる',
  'テス',
  'スト',
  '本ず',
  'ずつ',
])

const CHECK_ITEM = /^\s*[-*+]\s+\[([ xX])\]\s+(\S.*)$/
/** Of a list, a quotation or a heading. A line in bold begins with none. */
export const LINE_MARK = /^\s*(?:(?:[-*+]|\d+\.)\s+|(?:#+|>)\s*)/

/** Tells which line of a description speaks of a criterion, or null. */
export type FindProof = (criterion: string) => string | null

/** The acceptance criteria in an issue's check lists. */
export function criteriaOf(issueBody: string, findProof: FindProof): Criterion[] {
  return proseLines(issueBody)
    .flatMap(line => {
      const [, mark, written = ''] = CHECK_ITEM.exec(line) ?? []
      return mark === undefined ? [] : { text: written.trimEnd(), checked: mark !== ' ' }
    })
    .slice(0, MOST_CRITERIA)
    .map(criterion => ({ ...criterion, proof: findProof(criterion.text) }))
}

/**
 * Looks for proof in the description of a pull request, and nowhere else: what a bot remarks backs
 * nothing. The lines stand by their words, because both texts can have thousands of lines.
 */
export function proofFinder(prBody: string): FindProof {
  const written = proseLines(prBody).map(line => line.replace(LINE_MARK, '').trim())
  const lines = [...new Set(written)].filter(line => line.length >= SHORTEST_PROOF)
  const linesWith = new Map<string, number[]>()
  for (const [at, line] of lines.entries()) {
    for (const key of keysOf(line).keys()) {
      const known = linesWith.get(key)
      if (known) known.push(at)
      else linesWith.set(key, [at])
    }
  }

  const hits = new Uint32Array(lines.length)
  return criterion => {
    hits.fill(0)
    let whole = 0
    for (const [key, weight] of keysOf(criterion)) {
      whole += weight
      for (const at of linesWith.get(key) ?? []) hits[at]! += weight
    }
    const most = largest(hits)
    const score = most / Math.max(LEAST_WEIGHT, whole)
    return score >= PROOF_SCORE ? lines[hits.indexOf(most)]! : null
  }
}

const CODE = /`([^`]+)`/g
const WORD = /[A-Za-z][A-Za-z0-9_.-]{2,}/g
/** What stands between Japanese words. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: all of ASCII is meant
const BETWEEN = /[\x00-\x7f、。・「」（）／：]+/

/** What two texts about the same thing have in common, with its weight. */
export function keysOf(text: string): Map<string, number> {
  const keys = new Map<string, number>()
  for (const [, code = ''] of text.matchAll(CODE)) keys.set(`c:${code.toLowerCase()}`, 3)
  for (const [word] of text.matchAll(WORD)) keys.set(`w:${word.toLowerCase()}`, 1)
  for (const piece of text.replace(CODE, ' ').split(BETWEEN)) {
    for (let at = 0; at + 1 < piece.length; at++) {
      const pair = piece.slice(at, at + 2)
      if (!COMMON.has(pair)) keys.set(`j:${pair}`, 1)
    }
  }
  return keys
}

function largest(counts: Uint32Array): number {
  let most = 0
  for (const count of counts) if (count > most) most = count
  return most
}
