import type { OAuthClient } from '../../shared/mail/oauth-client'
import { asNumber, asRecord, textOrNull } from '../../shared/read'
import { askGoogle, bodyOf } from './ask-google'
import type { GoogleEndpoints } from './google-endpoints'

/** `error`: Google's code as it came, or one of the application's own (`LOCAL_ERRORS`). */
export interface Failed {
  ok: false
  error: string
}

export interface AccessToken {
  accessToken: string
  /** Epoch ms. */
  expiresAt: number
}

type TokenAnswer =
  ({ ok: true; refreshToken: string | null; scopes: string[] | null } & AccessToken) | Failed

export type LoginOutcome =
  ({ ok: true; email: string; refreshToken: string } & AccessToken) | Failed

const FORM = { 'content-type': 'application/x-www-form-urlencoded' }
const USUAL_LIFE_S = 3600

async function postToken(
  { token }: GoogleEndpoints,
  fields: Record<string, string>,
): Promise<TokenAnswer> {
  const body = new URLSearchParams(fields).toString()
  const answer = await askGoogle(token, { method: 'POST', headers: FORM, body })
  if (!answer) return { ok: false, error: 'network' }
  const { access_token, refresh_token, expires_in, scope, error } = asRecord(bodyOf(answer))
  if (!answer.ok || typeof access_token !== 'string') {
    const unsaid = `http_${answer.status}`
    // It is busy or out of order then, whatever it says: that is no refusal of the account.
    const passes = answer.status === 429 || answer.status >= 500
    return { ok: false, error: passes ? unsaid : (textOrNull(error) ?? unsaid) }
  }
  return {
    ok: true,
    accessToken: access_token,
    refreshToken: textOrNull(refresh_token),
    scopes: textOrNull(scope)?.split(' ') ?? null,
    expiresAt: Date.now() + (asNumber(expires_in) ?? USUAL_LIFE_S) * 1000,
  }
}

interface GrantOptions {
  endpoints: GoogleEndpoints
  client: OAuthClient
  /** All that was asked for. */
  scopes: string[]
}

/** Trades what the consent gave for tokens, and learns whose they are. */
export async function exchange(
  { endpoints, client, scopes }: GrantOptions,
  code: string,
  verifier: string,
  redirectUri: string,
): Promise<LoginOutcome> {
  const tokens = await postToken(endpoints, {
    grant_type: 'authorization_code',
    code,
    code_verifier: verifier,
    redirect_uri: redirectUri,
    client_id: client.clientId,
    client_secret: client.clientSecret,
  })
  if (!tokens.ok) return tokens
  const { refreshToken, accessToken, expiresAt, scopes: granted } = tokens
  // The consent page has a box for each. Without one of them the account would only seem ready.
  if (granted && !scopes.every(scope => granted.includes(scope))) {
    return { ok: false, error: 'partial_consent' }
  }
  if (refreshToken === null) return { ok: false, error: 'no_refresh_token' }
  const profile = await profileEmail(endpoints, accessToken)
  if (!profile.ok) return profile
  return { ok: true, email: profile.email, refreshToken, accessToken, expiresAt }
}

export async function refreshAccessToken(
  endpoints: GoogleEndpoints,
  client: OAuthClient,
  refreshToken: string,
): Promise<({ ok: true } & AccessToken) | Failed> {
  const renewed = await postToken(endpoints, {
    grant_type: 'refresh_token',
    refresh_token: refreshToken,
    client_id: client.clientId,
    client_secret: client.clientSecret,
  })
  if (!renewed.ok) return renewed
  return { ok: true, accessToken: renewed.accessToken, expiresAt: renewed.expiresAt }
}

/** Takes back everything that the person granted to the client, also through other tools. */
export async function revokeToken({ revoke }: GoogleEndpoints, token: string): Promise<boolean> {
  const body = new URLSearchParams({ token }).toString()
  const answer = await askGoogle(revoke, { method: 'POST', headers: FORM, body })
  return answer?.ok ?? false
}

async function profileEmail(
  { gmail }: GoogleEndpoints,
  accessToken: string,
): Promise<{ ok: true; email: string } | Failed> {
  const headers = { authorization: `Bearer ${accessToken}` }
  const answer = await askGoogle(`${gmail}/users/me/profile`, { headers })
  if (!answer) return { ok: false, error: 'network' }
  const email = textOrNull(asRecord(bodyOf(answer)).emailAddress)
  if (!answer.ok || email === null) return { ok: false, error: `profile_${answer.status}` }
  return { ok: true, email }
}
