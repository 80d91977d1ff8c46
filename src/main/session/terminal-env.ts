import type { Variables } from '../driver/types'
import { ownLang } from '../programs/language'
import { shellKeys } from '../programs/shell-keys'

/** Set by the desktop frame for itself; the user's own programs must not inherit them. */
const FRAME_OWN = /^(?:ELECTRON_|NODE_OPTIONS$|NODE_ENV_ELECTRON_VITE$)/

/** What the user's shells start with: no account and no token of a session is in it. */
export function terminalEnv(env: Variables = process.env): Record<string, string> {
  const inherited = Object.entries(env).filter(([name]) => !FRAME_OWN.test(name))
  return laidOver(shellKeys, {
    ...Object.fromEntries(inherited),
    TERM: 'xterm-256color',
    COLORTERM: 'truecolor',
    LANG: env.LANG?.trim() || ownLang(),
  })
}

/** A variable without a value is removed. */
export function laidOver(base: Variables, extra: Variables = {}): Record<string, string> {
  const joined = Object.entries({ ...base, ...extra })
  return Object.fromEntries(
    joined.filter((entry): entry is [string, string] => entry[1] !== undefined),
  )
}
