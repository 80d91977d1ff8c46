import { useState } from 'react'
import { fmtClock } from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { latestLimitResume } from '../../shared/session/card-rules'
import { latestPendingReset, stoppedWhy } from '../../shared/session/stop-reason'
import type { ClamshellStatus } from '../../shared/shell/clamshell'
import { ResumeStoppedModal } from '../notices/ResumeStoppedModal'
import { useNotices } from '../notices/use-notices'
import { useResetTick } from '../usage/use-reset-tick'
import { UpdateNotice } from './UpdateNotice'

/** What there is to say about the application as a whole, whatever the list is filtered by. */
export function BandNotices() {
  const { update, running, limitHeld, stopped, clamshell, stayAwake } = useNotices()
  return (
    <div className="band-notices">
      {/* A version that has just arrived is asked about anew. */}
      <UpdateNotice key={update?.ready ?? ''} ready={update?.ready ?? null} running={running} />
      <LimitHeldNotice cards={limitHeld} />
      <StoppedNotice cards={stopped} />
      <ClamshellNotice status={clamshell} stayAwake={stayAwake} />
    </div>
  )
}

/** Without a button: these sessions go on by themselves. */
export function LimitHeldNotice({ cards }: { cards: CardData[] }) {
  const until = latestLimitResume(cards)
  if (until === null) return null
  const text = t.overview.limitHeld.band(cards.length, fmtClock(until))
  return (
    <span className="muted clip" title={text} data-limit-held="">
      {text}
    </span>
  )
}

export function StoppedNotice({ cards }: { cards: CardData[] }) {
  /** Those that stood there when the dialog was opened; it stays open when they run on. */
  const [targets, setTargets] = useState<CardData[] | null>(null)
  const reasons = cards.flatMap(card => card.stopReason ?? [])
  const until = latestPendingReset(reasons, Date.now())
  useResetTick(until)
  const texts = t.overview.stopped
  const count = texts.count(cards.length, stoppedWhy(reasons))
  const text = until === null ? count : count + texts.resetsAt(fmtClock(until))
  return (
    <>
      {cards.length > 0 && (
        <>
          <span className="tone-waiting clip figures" title={text} data-stopped="">
            {text}
          </span>
          <button type="button" className="btn small" onClick={() => setTargets(cards)}>
            {texts.resumeAll}
          </button>
        </>
      )}
      {targets && <ResumeStoppedModal cards={targets} onClose={() => setTargets(null)} />}
    </>
  )
}

export interface ClamshellNoticeProps {
  status: ClamshellStatus | null
  /** Work is going on that a sleeping Mac would stop. */
  stayAwake: boolean
}

export function ClamshellNotice({ status, stayAwake }: ClamshellNoticeProps) {
  const [copied, setCopied] = useState(false)
  if (!status || status.ready || !stayAwake) return null
  const copy = () => {
    navigator.clipboard.writeText(status.setupCommand).then(
      () => setCopied(true),
      () => setCopied(false),
    )
  }
  return (
    <>
      <span className="tone-waiting clip" title={t.overview.clamshellWarning} data-clamshell="">
        {t.overview.clamshellWarning}
      </span>
      {/* What it says can be done by the user only, in a terminal. */}
      <button type="button" className="btn small" title={t.overview.clamshellCopy} onClick={copy}>
        {copied ? t.overview.clamshellCopied : t.overview.clamshellCopy}
      </button>
    </>
  )
}
