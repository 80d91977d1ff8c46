import { parse } from './graphql.mjs'
import { changeHub, hub, refuse } from './hub.mjs'

const HOUR_MS = 3_600_000

/**
 * What GitHub takes from the account's points for a call, by its published formula: a request for each
 * connection and each item above it, as if every list were full; a hundred of them are a point. Its REST
 * calls have a count of their own.
 * @param {string[]} args
 */
export function pointsOf(args) {
  // The queries of gh's own commands ask for one page, with little below it.
  if (args[0] !== 'api') return args[0] === 'auth' ? 0 : 1
  if (args[1] !== 'graphql') return 0
  const query = args.find(arg => arg.startsWith('query=')) ?? ''
  const { selection, fragments } = parse(query.slice('query='.length))
  return Math.max(1, Math.round(requests(selection, fragments) / 100))
}

function requests(selection, fragments, above = 1) {
  let sum = 0
  for (const field of selection ?? []) {
    const part = field.spread ? fragments[field.spread] : field
    const size = part.args?.first ?? part.args?.last
    if (size !== undefined) sum += above
    sum += requests(part.selection, fragments, above * (size ?? 1))
  }
  return sum
}

/** Refuses, as GitHub does, until the hour is over in which the account has spent its points. */
export function spend(args) {
  const points = hub().rateLimit && pointsOf(args)
  if (!points) return
  const isSpent = changeHub(({ rateLimit }) => {
    if (!(rateLimit.resetAt > Date.now())) {
      Object.assign(rateLimit, { used: 0, resetAt: Date.now() + HOUR_MS })
    }
    rateLimit.used += points
    return rateLimit.used > rateLimit.limit
  })
  const from = args[0] === 'api' ? 'gh' : 'GraphQL'
  if (isSpent) refuse(`${from}: API rate limit exceeded for user ID 1.`)
}
