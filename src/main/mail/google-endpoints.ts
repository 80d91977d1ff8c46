export interface GoogleEndpoints {
  auth: string
  token: string
  revoke: string
  gmail: string
}

const GOOGLE: GoogleEndpoints = {
  auth: 'https://accounts.google.com/o/oauth2/v2/auth',
  token: 'https://oauth2.googleapis.com/token',
  revoke: 'https://oauth2.googleapis.com/revoke',
  gmail: 'https://gmail.googleapis.com/gmail/v1',
}

const STAND_IN = /^http:\/\/127\.0\.0\.1:\d+$/

/**
 * Tests answer in Google's place. In a packaged application no variable can lead tokens and mail
 * elsewhere.
 */
export function googleEndpoints(env: NodeJS.ProcessEnv, packaged: boolean): GoogleEndpoints {
  const base = env.VANTREL_GOOGLE_ENDPOINT ?? ''
  if (packaged || !STAND_IN.test(base)) return GOOGLE
  return {
    auth: `${base}/auth`,
    token: `${base}/token`,
    revoke: `${base}/revoke`,
    gmail: `${base}/gmail/v1`,
  }
}
