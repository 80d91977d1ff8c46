import { useState } from 'react'

/**
 * For a named button: what a press opens isn't covered by the name, until the pointer has left or the
 * focus comes back.
 */
export function useQuietAfterPress() {
  const [quiet, setQuiet] = useState(false)
  const speak = () => setQuiet(false)
  return {
    hush: () => setQuiet(true),
    handlers: { 'data-quiet': quiet || undefined, onPointerLeave: speak, onFocus: speak },
  }
}
