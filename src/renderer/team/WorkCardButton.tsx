import { t } from '../../shared/i18n'
import type { WorkCard, WorkTarget } from '../../shared/team/work-board'
import { Mark } from '../icons/Mark'
import { ago } from './ago'

interface Props {
  card: WorkCard
  onPress(target: WorkTarget): void
}

export function WorkCardButton({ card, onPress }: Props) {
  const { title, pr, mark, target } = card
  const content = (
    <>
      <Mark kind={mark} />
      <b>
        {title} {pr !== null && <span className="work-count figures">#{pr}</span>}
      </b>
      <span className={mark === 'err' ? 'note reason' : 'note'}>{standing(card)}</span>
      {facts(card) && <small className="figures">{facts(card)}</small>}
    </>
  )
  if (target?.kind === 'pr') {
    // A link: the window takes it where it takes every pull request.
    return (
      <a
        className="work"
        href={`#${target.pr}`}
        data-gh-ref={target.pr}
        onClick={() => onPress(target)}
      >
        {content}
      </a>
    )
  }
  return (
    <button
      type="button"
      className="work"
      disabled={target === null}
      onClick={() => target && onPress(target)}
    >
      {content}
    </button>
  )
}

function standing({ state, stage, next }: WorkCard): string {
  return [t.workBoard.state[state], stage, next].filter(Boolean).join(' · ')
}

function facts({ who, sinceText, since, due, fromTalk }: WorkCard): string {
  const time = sinceText ?? ago(since, Date.now())
  return [who, time, due, fromTalk && t.workBoard.fromTalk].filter(Boolean).join(' · ')
}
