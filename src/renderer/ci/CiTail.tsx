import './ci-tail.css'
import { ciRedText } from '../../shared/github/ci'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { Spinner } from '../motion/marks'
import { CiFixButton } from './CiFixButton'

/** Goes on with the last report of a session: its pull request is still being checked, or has failed. */
export function CiTail({ card }: { card: CardData }) {
  const { ci } = card
  if (!ci) return null
  if (ci.verdict === 'pending') {
    return (
      <p className="ci-tail" data-chat="ci-wait">
        <Spinner /> {t.chat.ciWaiting(ci.pr)}
        <span className="caption">{t.chat.ciNotify}</span>
      </p>
    )
  }
  return (
    <div className="ci-tail" data-chat="ci-red">
      <span>{ciRedText(ci)}</span>
      <CiFixButton card={card} />
    </div>
  )
}
