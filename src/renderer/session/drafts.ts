import { createContext, useContext } from 'react'
import { isImagePath } from '../../shared/attachments'
import type { Unsent } from '../../shared/session/unsent'
import { Draft, type DraftState, reopened, unsentOf } from '../chat/composer/draft'

/**
 * What the user is writing, one draft for each session. All of it is kept as it changes, and found
 * again by the next page.
 */
export class Drafts {
  readonly #drafts = new Map<string, Draft>()

  readonly of = (sessionId: string): Draft => {
    const known = this.#drafts.get(sessionId)
    if (known) return known
    const draft = new Draft()
    this.#drafts.set(sessionId, draft)
    void this.#open(sessionId, draft)
    return draft
  }

  async #open(sessionId: string, draft: Draft): Promise<void> {
    // Taken before the answer: what is written until then has to be kept, too.
    let saved = draft.get()
    const kept = await window.quorl.getUnsent(sessionId).catch(() => null)
    if (kept) {
      draft.changeUnasked(now => reopened(now, kept))
      void showImages(draft, kept)
    }
    const save = () => {
      const now = draft.get()
      if (isSame(now, saved)) return
      saved = now
      window.quorl.saveUnsent(sessionId, unsentOf(now))
    }
    save()
    draft.subscribe(save)
  }
}

/** A move of the caret is no change. */
function isSame(one: DraftState, other: DraftState): boolean {
  const parts = ['text', 'chips', 'shell', 'attached', 'handoff', 'written', 'hold'] as const
  return parts.every(part => one[part] === other[part])
}

async function showImages(draft: Draft, { paths }: Unsent): Promise<void> {
  for (const path of paths.filter(isImagePath)) {
    const url = await window.quorl.readImage(path).catch(() => null)
    if (url === null) continue
    draft.change(now => ({
      ...now,
      attached: now.attached.map(file => (file.path === path ? { ...file, url } : file)),
    }))
  }
}

export const DraftsContext = createContext<Drafts | null>(null)

/** Whoever has something to add to what is written to a session says `of(id).insert`. */
export function useDrafts(): Drafts {
  const drafts = useContext(DraftsContext)
  if (!drafts) throw new Error('This is drawn outside of the window’s root')
  return drafts
}
