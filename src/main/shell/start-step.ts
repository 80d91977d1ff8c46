import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { toasts } from './toast-bus'

/**
 * Runs one step of the start. A step that fails is told and the next one goes on: an application
 * that doesn't open helps nobody.
 */
export async function startStep(what: string, step: () => unknown): Promise<void> {
  try {
    await step()
  } catch (error) {
    toasts.show(t.session.startStepFailed(what, messageOf(error)), error)
  }
}
