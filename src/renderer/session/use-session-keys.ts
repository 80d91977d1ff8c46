import { useEffect, useEffectEvent } from 'react'
import { type Command, matchBinding } from '../../shared/keymap'
import { isTaken } from '../keys/is-taken'

/** The keys of one session's screen. `place`: which of the command's keys it was. */
export function useSessionKeys(
  commands: {
    [Name in Command]?: (place: number) => void
  },
): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (isTaken(event)) return
    const binding = matchBinding(event, 'focus')
    const run = binding?.owner === 'window' ? commands[binding.command] : undefined
    if (!binding || !run) return
    // ⌘⌫ would also delete the line it is pressed in.
    event.preventDefault()
    run(binding.keys.indexOf(event.key))
  })
  useEffect(() => {
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}
