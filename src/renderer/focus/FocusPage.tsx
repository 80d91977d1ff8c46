import './focus.css'
import { useEffect, useEffectEvent, useRef } from 'react'
import { t } from '../../shared/i18n'
import { matchBinding } from '../../shared/keymap'
import { isComposing } from '../keys/is-composing'
import { isModalOpen } from '../modal/open-dialogs'
import { useNavigation } from '../navigation/use-navigation'
import { stateColor, stateLabel } from '../overview/card-face'
import { RemoveButton } from '../session-remove/RemoveButton'
import { removeKindOf } from '../session-remove/remove-words'
import { useSessionActions } from './session-actions'
import { TitleField } from './TitleField'
import { useShownCard } from './use-focused'

/** The screen of one session. */
export function FocusPage() {
  const card = useShownCard()
  const { back } = useNavigation()
  const actions = useSessionActions(card?.sessionId ?? '')
  const remove = useRef<{ ask(): void }>(null)
  useRemoveKey(() => remove.current?.ask())
  if (!card) return null
  return (
    <main className="session-page">
      <header className="session-head">
        <button type="button" className="btn quiet small" onClick={back}>
          {t.overview.backToAll}
        </button>
        <h1>
          <TitleField
            key={card.sessionId}
            title={card.title}
            firstRequest={card.firstRequest}
            locked={!!card.teamRole}
            onChange={title => {
              actions.rename(title).catch(() => {})
            }}
          />
        </h1>
        <span className="caption" style={{ color: `var(${stateColor(card)})` }}>
          {stateLabel(card)}
        </span>
        <RemoveButton
          key={`remove ${card.sessionId}`}
          ref={remove}
          kind={removeKindOf(card.state)}
          onRemove={actions.remove}
          countUncommitted={actions.uncommittedFiles}
        />
      </header>
    </main>
  )
}

function useRemoveKey(ask: () => void): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (isModalOpen() || event.defaultPrevented || isComposing(event)) return
    if (matchBinding(event, 'focus')?.command !== 'remove') return
    event.preventDefault()
    ask()
  })
  useEffect(() => {
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [])
}
