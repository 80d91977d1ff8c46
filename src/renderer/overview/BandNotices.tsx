import { useRef } from 'react'
import { fmtClock } from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { latestLimitResume } from '../../shared/session/card-rules'
import type { ClamshellStatus } from '../../shared/shell/clamshell'
import { useClamshellCopy } from '../notices/use-clamshell-copy'
import { useNotices } from '../notices/use-notices'
import { useStopped } from '../notices/use-stopped'
import { UpdateNotice } from './UpdateNotice'
import { useOwnLine } from './use-own-line'

/** What there is to say about the application as a whole, whatever the list is filtered by. */
export function BandNotices() {
  const { update, running, limitHeld, stopped, clamshell, stayAwake } = useNotices()
  const line = useRef<HTMLDivElement>(null)
  useOwnLine(line)
  return (
    <div className="band-notices" ref={line}>
      {/* A version that has just arrived is asked about anew. */}
      <UpdateNotice key={update?.ready ?? ''} ready={update?.ready ?? null} running={running} />
      <LimitHeldNotice cards={limitHeld} />
      <StoppedNotice cards={stopped} />
      <ClamshellNotice status={clamshell} stayAwake={stayAwake} />
    </div>
  )
}

/** Without a button: these sessions go on by themselves. */
function LimitHeldNotice({ cards }: { cards: CardData[] }) {
  const until = latestLimitResume(cards)
  if (until === null) return null
  const text = t.overview.limitHeld.band(cards.length, fmtClock(until))
  return (
    <div>
      <span className="muted clip" title={text} data-limit-held="">
        {text}
      </span>
    </div>
  )
}

function StoppedNotice({ cards }: { cards: CardData[] }) {
  const { why, until, resumeAll, dialog } = useStopped(cards)
  const texts = t.overview.stopped
  const count = texts.count(cards.length, why)
  const text = until === null ? count : count + texts.resetsAt(fmtClock(until))
  return (
    <>
      {cards.length > 0 && (
        <div>
          <span className="tone-waiting clip figures" title={text} data-stopped="">
            {text}
          </span>
          <button type="button" className="btn small" onClick={resumeAll}>
            {texts.resumeAll}
          </button>
        </div>
      )}
      {dialog}
    </>
  )
}

interface ClamshellNoticeProps {
  status: ClamshellStatus | null
  /** Work is going on that a sleeping Mac would stop. */
  stayAwake: boolean
}

function ClamshellNotice({ status, stayAwake }: ClamshellNoticeProps) {
  const { label, copy } = useClamshellCopy(status?.setupCommand ?? '')
  if (!status || status.ready) return null
  // It keeps its place while nothing runs: with each turn of work the list would move under the pointer.
  return (
    <div style={{ visibility: stayAwake ? 'visible' : 'hidden' }}>
      <span className="tone-waiting clip" title={t.overview.clamshellWarning} data-clamshell="">
        {t.overview.clamshellWarning}
      </span>
      <button type="button" className="btn small" title={t.overview.clamshellCopy} onClick={copy}>
        {label}
      </button>
    </div>
  )
}
