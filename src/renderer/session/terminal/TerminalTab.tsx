import { lazy, Suspense, useState } from 'react'
import type { CardData } from '../../../shared/session/card'

/** The terminal is large, and many sessions never need one. */
const TerminalPane = lazy(async () => ({ default: (await import('./TerminalPane')).TerminalPane }))

/** Asks for the shell again once the session has started: only then there is a worktree for it. */
export function TerminalTab({ card }: { card: CardData }) {
  const starting = card.state === 'starting'
  const [drawn, setDrawn] = useState({ starting, from: document.activeElement })
  if (drawn.starting !== starting) setDrawn({ starting, from: null })
  return (
    <Suspense>
      <TerminalPane key={String(starting)} sessionId={card.sessionId} chosenFrom={drawn.from} />
    </Suspense>
  )
}
