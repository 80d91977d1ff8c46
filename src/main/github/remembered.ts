const HOUR_MS = 3_600_000

/**
 * Asks for something of a repository that hardly ever changes, once an hour however many want it. A
 * failure isn't remembered.
 */
export function remembered<T>(ask: (repoPath: string) => Promise<T>) {
  const known = new Map<string, { answer: Promise<T>; until: number }>()
  return (repoPath: string): Promise<T> => {
    const found = known.get(repoPath)
    if (found && Date.now() < found.until) return found.answer
    const answer = ask(repoPath)
    known.set(repoPath, { answer, until: Date.now() + HOUR_MS })
    answer.catch(() => known.delete(repoPath))
    return answer
  }
}
