import { useState } from 'react'
import { ciFixInstruction } from '../../shared/github/ci'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'

/** Asks the session to mend its red CI: once, however often it is pressed. */
export function CiFixButton({ card }: { card: CardData }) {
  const { sessionId, ci } = card
  /** How the card stood when it was asked for. Once it says anything new, it may be asked again. */
  const [asked, setAsked] = useState<CardData | null>(null)
  if (!ci) return null
  return (
    <button
      type="button"
      className="btn small"
      data-ci="fix"
      draggable={false}
      disabled={asked === card}
      onClick={() => {
        setAsked(card)
        window.quorl.send(sessionId, ciFixInstruction(ci), { own: true })
      }}
    >
      {t.overview.ciFix}
    </button>
  )
}
