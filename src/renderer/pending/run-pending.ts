import type { ActionResult } from '../../shared/result'
import type { Dispatch } from '../store/store'

/** Runs the held instructions, from a card too. What was sent is no longer held, so they are read again. */
export async function runPendingFor(id: string, dispatch: Dispatch): Promise<ActionResult> {
  const result = await window.quorl.runPending(id)
  window.quorl.getPending(id).then(
    notes => dispatch({ type: 'pending', id, notes }),
    () => {},
  )
  return result
}
