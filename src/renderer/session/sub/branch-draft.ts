import { Draft } from '../../chat/composer/draft'
import { useSessionView } from '../use-focused'

const KEY = 'branch:draft'

/** What is being written to a branch outlives its drawer, and the branch itself. */
export function useBranchDraft(id: string): Draft {
  const memory = useSessionView(id, view => view.rowMemory)
  const known = memory.get(KEY)
  if (known instanceof Draft) return known
  const draft = new Draft()
  memory.set(KEY, draft)
  return draft
}
