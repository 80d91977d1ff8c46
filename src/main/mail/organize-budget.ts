export const ORGANIZE_LIMIT = 20

interface Slot {
  pending: number
  done: boolean
}

/** How many threads a session may change in one turn. One that was changed takes no second place. */
export class OrganizeBudget {
  private readonly sessions = new Map<string, Map<string, Slot>>()

  /** Null: no place is left. What fails gives its place back. */
  async spend<T extends { ok: boolean }>(
    sessionId: string,
    threadId: string,
    work: () => Promise<T>,
  ): Promise<T | null> {
    const slots = this.sessions.get(sessionId) ?? new Map<string, Slot>()
    this.sessions.set(sessionId, slots)
    const slot = slots.get(threadId) ?? { pending: 0, done: false }
    if (!slots.has(threadId) && slots.size >= ORGANIZE_LIMIT) return null
    slots.set(threadId, slot)
    slot.pending++
    try {
      const result = await work()
      if (result.ok) slot.done = true
      return result
    } finally {
      slot.pending--
      if (!slot.done && slot.pending === 0) slots.delete(threadId)
    }
  }

  /** A turn begins, or the session is gone. */
  clear(sessionId: string): void {
    this.sessions.delete(sessionId)
  }
}
