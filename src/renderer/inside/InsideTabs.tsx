import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { INSIDE_TABS, type TabKey, tabLabel, tabMarkOf } from '../../shared/session/tabs'
import { Mark } from '../icons/Mark'
import { useSessionView } from '../session/use-focused'

interface InsideTabsProps {
  card: CardData
  tab: TabKey
  onSelect(tab: TabKey): void
}

/** The views of one session, by name. */
export function InsideTabs({ card, tab, onSelect }: InsideTabsProps) {
  const changeCount = useSessionView(card.sessionId, view => view.diff?.length ?? 0)
  return (
    <nav className="inside-tabs" aria-label={t.nextSession.tabs.label}>
      {INSIDE_TABS.map(key => {
        const mark = tabMarkOf(key, { card, tab, changeCount })
        return (
          <button
            key={key}
            type="button"
            className="tab"
            data-tab={key}
            aria-pressed={key === tab}
            onClick={() => onSelect(key)}
          >
            {tabLabel(key)}
            {mark?.kind === 'count' && <sup data-tab-mark={mark.name}>{mark.n}</sup>}
            {mark?.kind === 'you' && (
              <sup data-tab-mark="attn">
                <span className="spoken">{t.nextSession.tabs.yourTurn}</span>
                <Mark kind="you" />
              </sup>
            )}
          </button>
        )
      })}
    </nav>
  )
}
