import { useEffect, useState } from 'react'
import { argChoices } from '../../../shared/session/command-args'
import type { AppliedSettings } from '../../../shared/session/models'
import type { ComposerCommand } from '../../../shared/session/slash-commands'

/** What a command's setting stands at now, as far as the session's process says. */
export function useCurrentValue(
  owner: ComposerCommand | null,
  loadApplied?: () => Promise<AppliedSettings>,
): string | undefined {
  // Without a choice there is nothing to mark.
  const command = owner && argChoices(owner.argumentHint).length > 0 ? owner.name : null
  const [answer, setAnswer] = useState<{
    command: string
    /** Tells of which session: the command stays in the box when another one comes to the screen. */
    from: typeof loadApplied
    value?: string
  }>()
  useEffect(() => {
    if (command === null || !loadApplied) return
    let asked = true
    loadApplied().then(
      settings => {
        const value = new Map<string, string>(Object.entries(settings)).get(command)
        if (asked) setAnswer({ command, from: loadApplied, value })
      },
      () => {},
    )
    return () => {
      asked = false
    }
  }, [command, loadApplied])
  return answer?.command === command && answer?.from === loadApplied ? answer?.value : undefined
}
