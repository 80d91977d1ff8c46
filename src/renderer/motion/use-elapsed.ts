import { useEffect, useState } from 'react'
import type { Activity } from '../../shared/session/snapshot'

/** Silence of a healthy turn is common; a shorter limit would call it dead. */
const STALL_SEC = 45

interface Clock {
  key: unknown
  since: number | null
  from: number
  seconds: number
}

/**
 * Whole seconds since `since`, or else since the key last changed. With a null key no timer runs, so
 * a session at rest costs nothing.
 */
export function useElapsed(key: string | number | null, since: number | null = null): number {
  const [kept, setClock] = useState(() => startClock(key, since))
  let clock = kept
  if (clock.key !== key || clock.since !== since) {
    clock = startClock(key, since)
    setClock(clock)
  }

  useEffect(() => {
    if (key === null) return
    const timer = setInterval(
      () => setClock(now => ({ ...now, seconds: secondsSince(now.from) })),
      1000,
    )
    return () => clearInterval(timer)
  }, [key])

  return clock.seconds
}

function startClock(key: unknown, since: number | null): Clock {
  const from = since ?? Date.now()
  return { key, since, from, seconds: secondsSince(from) }
}

function secondsSince(from: number): number {
  return Math.max(0, Math.floor((Date.now() - from) / 1000))
}

/** No event has come for so long that moving marks would claim progress nobody sees. */
export function useStalled(
  sessionId: string,
  activity: Activity | null,
  eventCount: number,
): boolean {
  const silence = useElapsed(activity ? `${sessionId} ${eventCount}` : null)
  return activity !== null && !isSilentByNature(activity) && silence >= STALL_SEC
}

function isSilentByNature({ kind }: Activity): boolean {
  return kind === 'rate_limited' || kind === 'background' || kind === 'setup'
}
