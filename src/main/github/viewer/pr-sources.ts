import type { GithubRef, PrMaterialResult } from '../../../shared/github/github-view'
import type { PrHead } from '../../../shared/github/pr-shots'
import type { Variables } from '../../driver/types'
import type { PrSessionMaterial } from './pr-sessions'

/** Where those who write about a pull request have their knowledge from. None of it rejects. */
export interface PrSources {
  readPr(ref: GithubRef): Promise<PrMaterialResult>
  /** The session that made it, among those of the repository. */
  sessionOf(repoKey: string, head: PrHead): Promise<PrSessionMaterial | null>
  /** Of the account that the repository is linked to. */
  envForRepo(repoKey: string): Variables | undefined
}

export function headOf({ headRef, headOid, isCrossRepository }: PrMaterialRead): PrHead {
  return { ref: headRef, oid: headOid, isCrossRepository }
}

type PrMaterialRead = Extract<PrMaterialResult, { ok: true }>

/** In lower case, as a clone's `origin` is read. */
export function originKeyOfRef({ owner, repo }: GithubRef): string {
  return `${owner}/${repo}`.toLowerCase()
}
