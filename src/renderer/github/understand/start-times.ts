import { useEffect } from 'react'
import { useElapsed } from '../../motion/use-elapsed'

/** Outlives what shows it: another tab and back doesn't begin the count again. */
const starts = new Map<string, number>()

function startOf(id: string): number {
  const start = starts.get(id) ?? Date.now()
  starts.set(id, start)
  return start
}

/** What is written next under this name, or under one that begins with it, counts from 0. */
export function forgetStarts(prefix: string): void {
  for (const id of starts.keys()) if (id.startsWith(prefix)) starts.delete(id)
}

/** Seconds since the writing began, while it goes on. */
export function useWritingTime(id: string, on: boolean): number {
  const seconds = useElapsed(on ? id : null, on ? startOf(id) : null)
  useEffect(() => {
    if (!on) starts.delete(id)
  }, [id, on])
  return on ? seconds : 0
}
