import { useEffect, useState } from 'react'
import type { WorktimeSpan } from '../../shared/worktime'

/** As often as running spans are written. */
const RELOAD_MS = 60_000

/** The recorded spans, as they grow; null until they are known. */
export function useWorktime(): WorktimeSpan[] | null {
  const [spans, setSpans] = useState<WorktimeSpan[] | null>(null)
  useEffect(() => {
    let open = true
    const load = async () => {
      const answer = await window.quorl.listWorktime().catch(() => null)
      // What was shown before is truer than nothing.
      if (open) setSpans(before => answer ?? before ?? [])
    }
    void load()
    const timer = setInterval(load, RELOAD_MS)
    return () => {
      open = false
      clearInterval(timer)
    }
  }, [])
  return spans
}
