/** A refusal. Its reason is the sentence the user reads. */
export interface Refusal {
  ok: false
  reason: string
}

/** How an operation of the window ended: it never throws, it says why it didn't happen. */
export type ActionResult = { ok: true } | Refusal
