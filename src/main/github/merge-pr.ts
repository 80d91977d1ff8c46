import { messageOf } from '../../shared/result'
import type { GhClient } from './gh-client'

type Gh = Pick<GhClient, 'mergePr' | 'prStatus'>

export type MergeOutcome =
  | { kind: 'merged' }
  /** Somebody pushed meanwhile: nothing is merged, and the new commit has to be looked at first. */
  | { kind: 'moved' }
  | { kind: 'refused'; reason: string }
  /** GitHub doesn't tell now. Ask `lookUpMerge` until it does. */
  | { kind: 'unknown'; reason: string }

/** Merges the commit whose checks and reviews were read, and no other. Never rejects. */
export async function mergeCommit(
  gh: Gh,
  repoPath: string,
  pr: number,
  headOid: string,
): Promise<MergeOutcome> {
  try {
    await gh.mergePr(repoPath, pr, headOid)
    return { kind: 'merged' }
  } catch (error) {
    const reason = messageOf(error)
    return /\bHTTP 409\b/.test(reason) ? { kind: 'moved' } : lookUpMerge(gh, repoPath, pr, reason)
  }
}

/** A merge whose answer was lost may have happened. `reason` is what is told when it hasn't. */
export async function lookUpMerge(
  gh: Pick<Gh, 'prStatus'>,
  repoPath: string,
  pr: number,
  reason: string,
): Promise<MergeOutcome> {
  const state = await gh.prStatus(repoPath, pr).then(
    status => status.state,
    () => '',
  )
  if (state === 'MERGED') return { kind: 'merged' }
  return { kind: state === '' ? 'unknown' : 'refused', reason }
}
