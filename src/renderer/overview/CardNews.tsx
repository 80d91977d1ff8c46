import { ciRedText } from '../../shared/github/ci'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { cardBottom, isUntold, oldestBackgroundStartedAt } from '../../shared/session/card-rules'
import { CiFixButton } from '../ci/CiFixButton'
import { Spinner } from '../motion/marks'
import { Elapsed, RunnerTag } from './card-marks'

/** The one piece of news that a card has room for. */
export function CardNews({ card, onOpen }: { card: CardData; onOpen(): void }) {
  const status = cardBottom(card)
  switch (status) {
    case null: {
      const rests = isUntold(card) ? t.overview.untold : stopLine(card)
      return rests ? (
        <p className="card-line muted" data-card-status="rests">
          {rests}
        </p>
      ) : null
    }
    case 'removing':
      return (
        <p className="card-line muted" data-card-status={status}>
          <Spinner /> {card.trashing ? t.overview.trashing : t.overview.removing}
        </p>
      )
    case 'remove-failed':
    case 'notice':
      return (
        <p className="card-notice muted" data-card-status={status}>
          {status === 'notice' ? card.statusLine : card.removeFailure}
        </p>
      )
    case 'question':
    case 'mail':
      return (
        <div className="card-question" data-card-status={status}>
          <span className="caption tone-waiting">{t.overview.asked}</span>
          <b>{status === 'mail' ? t.mail.send.card.title : card.question}</b>
          <button type="button" className="btn" onClick={onOpen}>
            {t.overview.answerInSession}
          </button>
        </div>
      )
    case 'activity':
      return (
        <p className="card-line" data-card-status={status}>
          <RunnerTag aside={card.settingUp} label={runnerOf(card)} />
          <span className="clip" title={card.activity ?? undefined}>
            {card.activity}
          </span>
          <Elapsed clock={card.activity ?? ''} since={oldestBackgroundStartedAt(card)} />
        </p>
      )
    case 'ci-red':
      return <CiRed card={card} />
  }
}

/** What a notice said in the evening is gone in the morning. A question or unread words say more. */
function stopLine({ asks, stopReason, teamRole, unread }: CardData): string | null {
  // Of any other stop the last answer tells.
  if (stopReason?.kind !== 'exited' || asks || unread !== null || teamRole === 'member') return null
  return t.nextSessions.line.stopped.exited
}

function runnerOf({ settingUp, state }: CardData): string {
  const texts = t.overview.runner
  if (settingUp) return texts.setup
  return state === 'background' ? texts.background : texts.main
}

function CiRed({ card }: { card: CardData }) {
  if (!card.ci) return null
  const text = ciRedText(card.ci)
  return (
    <div className="card-line" data-card-status="ci-red">
      <span className="tone-error clip" title={text}>
        {text}
      </span>
      <CiFixButton card={card} />
    </div>
  )
}
