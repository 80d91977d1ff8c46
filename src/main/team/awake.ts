const MINUTE_MS = 60_000

/**
 * Calls back at every minute with the Mac awake: those that were slept through never come. Ends with
 * the function that it answers.
 */
export function everyAwakeMinute(tick: () => void): () => void {
  const timer = setInterval(tick, MINUTE_MS)
  return () => clearInterval(timer)
}
