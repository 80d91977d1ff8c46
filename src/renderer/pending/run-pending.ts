import type { ActionResult } from '../../shared/result'
import { refreshPending } from '../bridge/session-data'
import type { Dispatch } from '../store/store'

/** Runs the held instructions, from a card too. What was sent is no longer held, so they are read again. */
export async function runPendingFor(id: string, dispatch: Dispatch): Promise<ActionResult> {
  const result = await window.quorl.runPending(id)
  refreshPending(id, dispatch).catch(() => {})
  return result
}
