import { setTimeout as pause } from 'node:timers/promises'
import type { Identity } from '../../shared/accounts/accounts'
import { asName, asRecord, asText, parseJson } from '../../shared/read'
import type { Variables } from '../driver/types'
import { readOutput } from '../programs/read-output'

/** What `claude auth status` prints under these variables; null when it doesn't answer. */
export type IdentityReader = (extra?: Variables) => Promise<string | null>

interface IdentityReaderOptions {
  claudeBin?: string
  timeoutMs?: number
}

export function createIdentityReader({
  claudeBin = 'claude',
  timeoutMs = 5000,
}: IdentityReaderOptions = {}): IdentityReader {
  return async extra => {
    const read = readOutput(claudeBin, ['auth', 'status'], {
      env: { ...process.env, ...extra },
      timeoutMs,
      maxBytes: 1024 * 1024,
    })
    // At the limit nobody waits for the process to go.
    const late = pause(timeoutMs, null, { ref: false })
    const answer = await Promise.race([read, late])
    // It exits with an error when nobody is logged in, and says so all the same.
    return answer === null || answer.end === 'timeout' ? null : answer.stdout || null
  }
}

/** Null: nobody is logged in, or not with a subscription. */
export function parseIdentity(text: string | null): Identity | null {
  const { loggedIn, orgId, email, orgName, subscriptionType, authMethod } = asRecord(
    parseJson(text ?? ''),
  )
  const id = asName(orgId)
  if (loggedIn !== true || id === null) return null
  return {
    orgId: id,
    email: asText(email),
    orgName: asText(orgName),
    subscriptionType: asText(subscriptionType),
    authMethod: asText(authMethod),
  }
}
