import type { Refusal } from '../result'
import type { GhAccount } from './accounts'

export interface RepoGithubStatus {
  key: string | null
  /** The linked name as stored, also when `gh` no longer knows it. */
  user: string | null
  /** Says why there is no key. */
  reason: string | null
  /** Says why nobody knows whom it was linked to. */
  lost: string | null
  accounts: GhAccount[]
  listError: string | null
}

export type DeviceCodeResult = { ok: true; code: string; url: string } | Refusal

export type GithubLoginResult =
  | { ok: true; user: string; warning: string | null }
  /** No reason: there is nothing to show. */
  | { ok: false; reason: string | null }
