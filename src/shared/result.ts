/** A refusal. Its reason is the sentence the user reads. */
export interface Refusal {
  ok: false
  reason: string
}

/** How an operation of the window ended: it never throws, it says why it didn't happen. */
export type ActionResult = { ok: true } | Refusal

export function refuse(reason: string): Refusal {
  return { ok: false, reason }
}

/** What a thrown value says, to put into a sentence for the user. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
