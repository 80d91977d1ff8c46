import { messageOf } from '../../shared/result'

const LOST_WAY =
  /error connecting|dial tcp|no such host|timeout|timed out|no answer within|connection (?:reset|refused)|network is|unexpected EOF|HTTP 50[234]/i

/** Whether the way to GitHub broke, as after a sleep. What GitHub refused stays refused. */
export function isLostWay(error: unknown): boolean {
  return LOST_WAY.test(messageOf(error))
}
