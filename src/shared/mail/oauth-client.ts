import { asName, asRecord, parseJson } from '../read'

/** The user's own, from a project of theirs at Google. */
export interface OAuthClient {
  clientId: string
  clientSecret: string
}

export type ClientFile =
  { ok: true; client: OAuthClient } | { ok: false; reason: 'notJson' | 'notDesktop' | 'missing' }

/** Reads the file that Google gives to whoever makes a client. */
export function parseClientJson(text: string): ClientFile {
  const file = parseJson(text)
  if (file === undefined) return { ok: false, reason: 'notJson' }
  const { installed } = asRecord(file)
  // A web application's client can't return to a free port of this Mac.
  if (typeof installed !== 'object' || installed === null)
    return { ok: false, reason: 'notDesktop' }
  const clientId = asName(asRecord(installed).client_id)
  const clientSecret = asName(asRecord(installed).client_secret)
  if (clientId === null || clientSecret === null) return { ok: false, reason: 'missing' }
  return { ok: true, client: { clientId, clientSecret } }
}
