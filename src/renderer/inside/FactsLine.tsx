import './facts-line.css'
import { overlapLabel } from '../../shared/concierge/overlap'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { asideWork } from '../../shared/session/card-rules'
import { modelDisplayName } from '../../shared/session/models'
import { CardTime } from '../overview/card-marks'
import { BlockedAccount } from '../session/BlockedAccount'
import type { SessionControls } from '../session/use-session-controls'
import { useDispatch } from '../store/use-store'

interface FactsLineProps {
  card: CardData
  controls: SessionControls
  /** The heading names the repository already. */
  repoHead: string | null
  doing: string | null
}

/** What is known of a session, in one line. */
export function FactsLine({ card, controls, repoHead, doing }: FactsLineProps) {
  const { isPending } = controls
  const runner = runnerOf(card)
  const texts = t.nextSession.line
  return (
    <div className="facts">
      {repoHead === null && (
        <span className="facts-repo clip" title={card.repo}>
          {card.repo}
        </span>
      )}
      {!isPending && card.context && <span>{texts.context(card.context.percent)}</span>}
      {card.model && <ModelButton model={card.model} controls={controls} />}
      {doing !== null && (
        <span className="clip" title={doing} data-manager-line="">
          {doing}
        </span>
      )}
      {runner !== null && (
        <span className="clip" title={runner} data-runner={runner}>
          {runner}
        </span>
      )}
      {!isPending && card.accountLabel && (
        <span
          className="clip"
          title={t.focus.runningOn(card.accountLabel)}
          data-account-chip="session"
        >
          {card.accountLabel}
        </span>
      )}
      {!isPending && <BlockedAccount card={card} className="facts-link" />}
      {card.overlap && (
        <span
          className="clip"
          title={overlapLabel(card.overlap)}
          data-card-overlap={
            card.overlap.peers.some(peer => peer.conflict) ? 'conflict' : 'overlap'
          }
        >
          {overlapLabel(card.overlap)}
        </span>
      )}
      <span className="facts-times">
        <CardTime label={t.overview.createdAt} at={card.createdAt} />
        {card.lastRespondedAt && (
          <CardTime label={t.overview.lastRespondedAt} at={card.lastRespondedAt} />
        )}
      </span>
    </div>
  )
}

/** What moves the session while its own turn rests. The turn itself is told over the composer. */
export function runnerOf(card: CardData): string | null {
  const texts = t.nextSession.line.runner
  const aside = asideWork({ ...card, summarizing: false })
  if (aside) return texts[aside]
  if (card.settingUp) return texts.setup
  return card.state === 'background' ? texts.background : null
}

function ModelButton({ model, controls }: { model: string; controls: SessionControls }) {
  const dispatch = useDispatch()
  const { panel } = controls
  const name = modelDisplayName(model)
  return (
    <button
      type="button"
      className="facts-link session-model"
      aria-label={t.nextSession.line.model(name)}
      aria-expanded={panel === 'pill'}
      onClick={() => dispatch({ type: 'panel', anchor: panel === null ? 'pill' : null })}
    >
      {name}
    </button>
  )
}
