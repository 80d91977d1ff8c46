import { t } from '../../../shared/i18n'
import { groupDigits } from '../../../shared/numbers'
import type { UsedItem } from '../../../shared/session/harness-usage'
import { Share } from './Share'

interface UsageSectionProps {
  kind: 'skill' | 'rule'
  title: string
  /** The heaviest first. */
  items: UsedItem[]
}

export function UsageSection({ kind, title, items }: UsageSectionProps) {
  const texts = t.viewer.analysis
  return (
    <section>
      <h2>
        {title} {items.length > 0 && <span className="muted figures">{items.length}</span>}
      </h2>
      {items.length === 0 ? (
        <p className="muted">{texts.unused}</p>
      ) : (
        <ul className="used">
          {items.map(({ name, count, chars }) => (
            <li key={name} data-analysis={kind}>
              <span className="mono clip" title={name}>
                {name}
              </span>
              <span className="small muted figures">{texts.count(count)}</span>
              <span className="small muted figures">{texts.chars(groupDigits(chars))}</span>
              <Share of={chars} most={items[0]?.chars ?? 0} />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
