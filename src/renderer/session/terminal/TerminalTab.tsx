import { lazy, Suspense, useState } from 'react'
import { t } from '../../../shared/i18n'
import type { CardData } from '../../../shared/session/card'
import { Boundary } from '../../boundary/Boundary'

/** The terminal is large, and many sessions never need one. */
const TerminalPane = lazy(async () => ({ default: (await import('./TerminalPane')).TerminalPane }))

/** Asks for the shell again once the session has started: only then there is a worktree for it. */
export function TerminalTab({ card }: { card: CardData }) {
  const starting = card.state === 'starting'
  const [drawn, setDrawn] = useState({ starting, from: document.activeElement })
  if (drawn.starting !== starting) setDrawn({ starting, from: null })
  return (
    <Boundary
      of={starting}
      instead={reason => <p className="empty">{t.session.terminal.openFailed(reason)}</p>}
    >
      <Suspense>
        <TerminalPane key={String(starting)} sessionId={card.sessionId} chosenFrom={drawn.from} />
      </Suspense>
    </Boundary>
  )
}
