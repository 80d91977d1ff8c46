import type { SessionRuntime } from '../session/runtime'
import type { Delivery } from './ports'

/** Why a session can take no letters, also none to be held; null when it can. */
export function refusalOf({
  card,
  disposed,
}: SessionRuntime): Exclude<Delivery, { ok: true }>['reason'] | null {
  if (disposed) return 'gone'
  if (card.handingOff) return 'handingOff'
  return card.state === 'pending' ? 'pending' : null
}
