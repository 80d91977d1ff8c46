import { useEffect, useEffectEvent } from 'react'
import { type Command, keyPlace, matchBinding } from '../../shared/keymap'
import { isTaken } from '../keys/is-taken'
import { keepsKey } from '../keys/own-keys'
import { layerOf } from '../navigation/layer'
import { useGetState } from '../store/use-store'

/** The keys of one session's screen. `place`: which of the command's keys it was. */
export function useSessionKeys(
  commands: {
    [Name in Command]?: (place: number) => void
  },
): void {
  const getState = useGetState()
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (isTaken(event)) return
    const binding = matchBinding(event, layerOf(getState()))
    const run = binding?.owner === 'window' ? commands[binding.command] : undefined
    if (!binding || !run) return
    // In a text it deletes the line up to the caret.
    if (binding.command === 'remove' && keepsKey(event)) return
    event.preventDefault()
    run(keyPlace(binding, event))
  })
  useEffect(() => {
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}
