import type { Partly } from '../../../shared/brief'
import { orderDecisions } from '../../../shared/github/brief-page'
import type { PrBrief } from '../../../shared/github/pr-brief'
import { inEveryLocale, t } from '../../../shared/i18n'
import { Folded } from './Folded'

type Item<Name extends 'behaviors' | 'decisions' | 'risks'> = Partly<PrBrief[Name][number]>

export function Behaviors({ items }: { items: Item<'behaviors'>[] }) {
  const { before, after } = t.github.understand
  return items.map((item, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: they only grow
    <div key={at} data-understand="item">
      {item.who && <h4>{item.who}</h4>}
      <dl>
        {item.before && <Fact name={before} text={item.before} />}
        {item.after && <Fact name={after} text={item.after} />}
      </dl>
    </div>
  ))
}

export function Decisions({ items, ready }: { items: Item<'decisions'>[]; ready: boolean }) {
  const texts = t.github.understand
  return orderDecisions(items, ready).map(({ decision: item, written }) => {
    const { by, headline, decision, why, rejected = [], basis } = item
    const more = decision !== (headline ?? decision) && decision
    return (
      <Folded
        key={written}
        tag={by && texts.by[by]}
        headline={headline ?? decision}
        line={isAbsent(why) ? undefined : why}
      >
        {(more || rejected.length > 0 || basis) && (
          <>
            {more && <dd className="whole">{more}</dd>}
            {rejected.map(({ option, reason }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: they only grow
              <Row key={at} name={texts.rejected}>
                {option && <s>{option}</s>} {reason}
              </Row>
            ))}
            {basis && <Fact name={texts.basis} text={basis} />}
          </>
        )}
      </Folded>
    )
  })
}

export function Risks({ items }: { items: Item<'risks'>[] }) {
  const texts = t.github.understand
  return items.map(({ headline, risk, revert, revertible }, at) => (
    <Folded
      // biome-ignore lint/suspicious/noArrayIndexKey: they only grow
      key={at}
      tag={revertible && texts.revertible[revertible]}
      warning={revertible === 'no'}
      headline={headline ?? risk}
      line={headline !== undefined && risk !== headline ? risk : undefined}
    >
      {revert && <Fact name={texts.revertHow} text={revert} />}
    </Folded>
  ))
}

function Fact({ name, text }: { name: string; text: string }) {
  return <Row name={name}>{isAbsent(text) ? t.github.understand.absent : text}</Row>
}

function Row({ name, children }: { name: string; children: React.ReactNode }) {
  return (
    <>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </>
  )
}

/** Pages are kept, and the language changes. */
function isAbsent(text: string | undefined): boolean {
  return inEveryLocale(({ github }) => github.understand.absent).includes(text ?? '')
}
