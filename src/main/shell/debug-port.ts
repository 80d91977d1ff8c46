/** Set by the development tooling only. */
export const DEV_SERVER_VARIABLE = 'ELECTRON_RENDERER_URL'

/**
 * Whoever reaches this port can read and drive the window: it opens only on an explicit request
 * in a development run.
 */
export function debugPort(env: NodeJS.ProcessEnv, packaged: boolean): number | null {
  if (packaged || !env[DEV_SERVER_VARIABLE]) return null
  const text = env.VANTREL_DEBUG_PORT?.trim() ?? ''
  if (!/^[0-9]+$/.test(text)) return null
  const port = Number(text)
  return port >= 1024 && port <= 65535 ? port : null
}
