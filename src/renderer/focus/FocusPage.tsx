import { t } from '../../shared/i18n'
import { sessionHeading } from '../../shared/session/heading'
import { Icon } from '../icons/Icon'
import { useNavigation } from '../navigation/use-navigation'
import { useShownCard } from './use-focused'

/** The screen of one session. */
export function FocusPage() {
  const card = useShownCard()
  const { back } = useNavigation()
  if (!card) return null
  return (
    <main className="session-page">
      <header>
        <button type="button" className="btn quiet" onClick={back}>
          <Icon name="back" /> {t.overview.backToAll}
        </button>
        <h1>{sessionHeading(card.title, card.firstRequest) || card.name}</h1>
        <span className="muted">{t.overview.state[card.state]}</span>
      </header>
    </main>
  )
}
