import { readShared } from '../lib/shared-file.mjs'
import { authStatus } from './account.mjs'
import { forgetRested } from './forget.mjs'

/** @param {Record<string, any>} scenario */
export const version = scenario => `${scenario.version ?? '2.1.300'} (Claude Code)\n`

/**
 * What `claude` prints that is only asked who it is; null for a run that may do more.
 * @param {string[]} args
 * @param {() => void} begin called before it does anything
 */
export function claudeAtOnce(args, begin) {
  const file = process.env.STANDIN_CLAUDE
  const scenario = (file && readShared(file)) || {}
  const asked = { '--version': version, 'auth status': authStatus }[args.join(' ')]
  if (scenario.starts?.length || !asked) return null
  begin()
  forgetRested()
  return asked(scenario)
}
