import { useEffect, useRef, useState } from 'react'
import { t } from '../../../shared/i18n'
import type { ControlResult } from '../../../shared/session/models'

/**
 * What the user wants changed, known by its name. An answer that comes after the panel has gone changes
 * nothing: it would close the one that stands in its place by then, for another session perhaps.
 */
export function useWish() {
  const [underWay, setUnderWay] = useState<string | null>(null)
  const [refused, setRefused] = useState<{ name: string; reason: string } | null>(null)
  const drawn = useRef(false)
  useEffect(() => {
    drawn.current = true
    return () => {
      drawn.current = false
    }
  }, [])

  return {
    underWay,
    refused,
    tell(name: string, answer: Promise<ControlResult>, onDone: () => void) {
      setUnderWay(name)
      setRefused(null)
      const end = (reason: string | null) => {
        if (!drawn.current) return
        setUnderWay(null)
        if (reason === null) onDone()
        else setRefused({ name, reason })
      }
      answer.then(
        ({ ok, error }) => end(ok ? null : error || t.focus.model.unknownReason),
        () => end(t.focus.model.noResponse),
      )
    },
  }
}

export type Wish = ReturnType<typeof useWish>
