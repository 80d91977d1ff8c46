import { answer, parse } from './answer.mjs'
import { authAnswer } from './auth.mjs'
import { hub, viewer } from './hub.mjs'

/** What `gh` prints, apart from a login, which takes its time. @param {string[]} args */
export function say(args) {
  if (args[0] === '--version') return 'gh version 2.60.0 (stand-in)\n'
  if (args[0] === 'auth') return authAnswer(args[1] ?? '', parse(args.slice(2)).flags)
  // Before anything else, also before it looks at the folder.
  viewer(hub())
  return answer(args)
}

/**
 * The same for a run that nothing delays; null for any other.
 * @param {string[]} args
 * @param {() => void} begin called before it does anything
 */
export function ghAtOnce(args, begin) {
  const { failures, latency } = hub()
  const takesTime = failures?.length || latency
  if (takesTime || (args[0] === 'auth' && !['status', 'token'].includes(args[1]))) return null
  begin()
  return say(args)
}
