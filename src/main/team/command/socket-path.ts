import { createHash } from 'node:crypto'
import { join } from 'node:path'

/** macOS cuts longer paths of sockets off. */
const PATH_MAX_BYTES = 100

/** Where sessions reach the application; the same for a state folder at every start. */
export function teamSocketPath(stateDir: string): string {
  const own = join(stateDir, 'run', 'team.sock')
  if (Buffer.byteLength(own) <= PATH_MAX_BYTES) return own
  const name = createHash('sha1').update(stateDir).digest('hex').slice(0, 12)
  return `/tmp/vantrel-team-${name}.sock`
}
