/**
 * Asks for something of a repository that hardly ever changes, however many want it: again when `markOf`
 * answers something else than before. A failure isn't remembered.
 */
export function remembered<T>(
  markOf: (repoPath: string) => number,
  ask: (repoPath: string) => Promise<T>,
) {
  const known = new Map<string, { mark: number; answer: Promise<T> }>()
  return (repoPath: string): Promise<T> => {
    const mark = markOf(repoPath)
    const found = known.get(repoPath)
    if (found?.mark === mark) return found.answer
    const answer = ask(repoPath)
    known.set(repoPath, { mark, answer })
    answer.catch(() => known.delete(repoPath))
    return answer
  }
}
