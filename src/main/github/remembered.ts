import { statSync } from 'node:fs'
import { join } from 'node:path'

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

/** When the clone was last given other remotes, or another one of them for `gh`. */
export function remotesOf(repoPath: string): number {
  try {
    return statSync(join(repoPath, '.git', 'config')).mtimeMs
  } catch {
    return 0
  }
}

export const thisHour = () => Math.floor(Date.now() / 3_600_000)
