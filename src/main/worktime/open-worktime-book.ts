import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { repoName } from '../../shared/repos'
import type { OriginReader } from '../git/origin-reader'
import { WorktimeBook } from './worktime-book'

const CHECKPOINT_MS = 60_000

interface OpenWorktimeBook {
  stateDir: string
  originKeyOf: OriginReader
  onQuit(step: () => void): void
}

/** The book on its file, which it writes until the application ends. */
export function openWorktimeBook({ stateDir, originKeyOf, onQuit }: OpenWorktimeBook) {
  const book = new WorktimeBook({
    file: join(stateDir, 'worktime.jsonl'),
    repoOf: async repoPath => (await originKeyOf(repoPath)) ?? repoName(repoPath),
    now: Date.now,
    newId: randomUUID,
  })
  const timer = setInterval(() => book.checkpoint(), CHECKPOINT_MS)
  onQuit(() => {
    clearInterval(timer)
    book.closeAll()
  })
  return book
}
