import type { GithubRef, PrMaterialResult } from '../../../shared/github/github-view'
import type { PrHead } from '../../../shared/github/pr-shots'
import type { Payer } from '../../accounts/account-env'
import type { PrSessionMaterial } from './pr-sessions'

/** Where those who write about a pull request have their knowledge from. None of it rejects. */
export interface PrSources {
  readPr(ref: GithubRef): Promise<PrMaterialResult>
  /** The session that made it, among those of the repository. */
  sessionOf(repoKey: string, head: PrHead): Promise<PrSessionMaterial | null>
  /** The account that the repository is linked to. */
  payerOf(repoKey: string): Payer
}

export function headOf({ headRef, headOid, isCrossRepository }: PrMaterialRead): PrHead {
  return { ref: headRef, oid: headOid, isCrossRepository }
}

type PrMaterialRead = Extract<PrMaterialResult, { ok: true }>

/** In lower case, as a clone's `origin` is read. */
export function originKeyOfRef({ owner, repo }: GithubRef): string {
  return `${owner}/${repo}`.toLowerCase()
}
