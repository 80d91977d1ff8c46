import type { BriefView, Partly, QuestionBrief } from '../../shared/brief'
import { t } from '../../shared/i18n'
import { Icon } from '../icons/Icon'
import { alignOptions } from './align-options'
import { BriefGhost } from './BriefGhost'

interface BriefQuestionBlockProps {
  tab: BriefView['tabs'][number]
  /** What is written about it so far. */
  brief: Partly<QuestionBrief['questions'][number]>
  making: boolean
}

/** One question of the card: its words, what each choice means, and whether it can be undone. */
export function BriefQuestionBlock({ tab, brief, making }: BriefQuestionBlockProps) {
  const texts = t.chat.brief
  const { terms = [], options = [], reason, reversible, reversibleNote } = brief
  return (
    <>
      {terms.length > 0 && (
        <section data-brief="terms">
          <h3>{texts.terms}</h3>
          <dl className="brief-terms">
            {terms.map(({ term, meaning }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: they only grow, and two may read the same
              <div key={at}>
                <dt>{term}</dt>
                <dd>{meaning}</dd>
              </div>
            ))}
          </dl>
        </section>
      )}
      <div className="brief-options">
        {alignOptions(tab.options, options).map(({ label, option }, at) => (
          <details
            // biome-ignore lint/suspicious/noArrayIndexKey: the card's options never change
            key={at}
            className={option?.recommended ? 'brief-option recommended' : 'brief-option'}
            data-brief="option"
            data-brief-option={label}
          >
            <summary>
              <span className="brief-name">
                <b>{label}</b>
                {option?.recommended && (
                  <span className="badge" data-brief-tag="recommended">
                    {texts.recommended}
                  </span>
                )}
                <Icon name="right" size={12} className="brief-sign" />
              </span>
              {option?.effect ? (
                <span data-brief="effect">{option.effect}</span>
              ) : (
                making && <BriefGhost shape="paragraph" />
              )}
              {option?.fit ? (
                <span className="note">
                  {texts.fit}
                  {option.fit}
                </span>
              ) : (
                making && <BriefGhost shape="line" />
              )}
              {option?.recommended && reason && (
                <span className="note" data-brief="reason">
                  {texts.reason}
                  {reason}
                </span>
              )}
            </summary>
            <div className="brief-sides">
              <BriefList name="pros" heading={texts.pros} items={option?.pros} />
              <BriefList name="cons" heading={texts.cons} items={option?.cons} />
            </div>
          </details>
        ))}
      </div>
      {reversible !== undefined && (
        <p className="brief-reversible" data-brief="reversible">
          <span className="badge">{reversible ? texts.reversible : texts.irreversible}</span>
          <span className="note">{reversibleNote}</span>
        </p>
      )}
    </>
  )
}

function BriefList(props: { name: string; heading: string; items: string[] | undefined }) {
  const { name, heading, items = [] } = props
  if (items.length === 0) return null
  return (
    <section data-brief-list={name}>
      <h3>{heading}</h3>
      <ul>
        {items.map((item, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they only grow, and two may read the same
          <li key={at}>{item}</li>
        ))}
      </ul>
    </section>
  )
}
