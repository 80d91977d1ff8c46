import { accountEnv } from '../accounts/account-env'
import type { SpawnOptions, Variables } from './types'

const HEADLESS = 'PLAYWRIGHT_MCP_HEADLESS'

/** Keeps the browsers of `claude`'s tools off the screen, unless the user has decided otherwise. */
function headlessEnv(inherited: Variables): Variables {
  return HEADLESS in inherited ? {} : { [HEADLESS]: 'true' }
}

/**
 * What is laid over the application's environment for a `claude` process; a variable without a
 * value is removed. Ask for it at the moment of the start. The later layers win.
 */
export function spawnEnv(
  { account, githubEnv, browserEnv, direnvEnv, teamEnv }: SpawnOptions = {},
  own: Variables = process.env,
): Variables | undefined {
  const env: Variables = {
    ...headlessEnv({ ...own, ...direnvEnv }),
    ...direnvEnv,
    ...githubEnv,
    ...browserEnv,
    ...(account && accountEnv(account)),
  }
  if (teamEnv) {
    const path = env.PATH ?? own.PATH ?? ''
    Object.assign(env, teamEnv, { PATH: `${teamEnv.VANTREL_BIN}:${path}` })
  }
  return Object.keys(env).length > 0 ? env : undefined
}
