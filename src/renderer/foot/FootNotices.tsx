import type { ReactNode } from 'react'
import { fmtClock } from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { latestLimitResume } from '../../shared/session/card-rules'
import { Mark } from '../icons/Mark'
import { useClamshellCopy } from '../notices/use-clamshell-copy'
import { useNotices } from '../notices/use-notices'
import { useStopped } from '../notices/use-stopped'
import { useUpdateRun } from '../notices/use-update-run'

/** What there is to say about the application as a whole, on every screen. */
export function FootNotices() {
  const { update, running, stopped, limitHeld, clamshell, stayAwake } = useNotices()
  const { dialog, ...still } = useStopped(stopped)
  const heldUntil = latestLimitResume(limitHeld)
  const lid = clamshell && !clamshell.ready && stayAwake ? clamshell : null
  const quiet = !update?.ready && stopped.length === 0 && heldUntil === null && !lid
  return (
    <>
      {!quiet && (
        <div className="foot-notices" data-foot-notices="">
          {/* A version that has just arrived is asked about anew. */}
          {update?.ready && <UpdateLine key={update.ready} running={running} />}
          {stopped.length > 0 && <StoppedLine cards={stopped} {...still} />}
          {heldUntil !== null && (
            <Line handle="data-limit-held" mark={<Mark kind="wait" />}>
              <span>{t.nextSideA.foot.limitHeld(limitHeld.length)}</span>
              <span className="muted">{t.nextSideA.foot.limitHeldUntil(fmtClock(heldUntil))}</span>
            </Line>
          )}
          {lid && <ClamshellLine command={lid.setupCommand} />}
        </div>
      )}
      {/* Stays open when its sessions run on. */}
      {dialog}
    </>
  )
}

interface LineProps {
  handle: `data-${string}`
  mark?: ReactNode
  /** Stand under the text, and in line with it. */
  buttons?: ReactNode
  children: ReactNode
}

function Line({ handle, mark, buttons, children }: LineProps) {
  return (
    <div className="foot-notice">
      {mark}
      <div>
        <p {...{ [handle]: '' }}>{children}</p>
        {buttons && <div className="foot-buttons">{buttons}</div>}
      </div>
    </div>
  )
}

function UpdateLine({ running }: { running: number }) {
  const { phase, text, hands, ...update } = useUpdateRun(running)
  const texts = t.overview.update
  const confirming = phase === 'confirming'
  return (
    <Line
      handle="data-update"
      buttons={
        confirming ? (
          <>
            <button type="button" className="btn small" onClick={update.start}>
              {texts.run}
            </button>
            <button ref={hands} type="button" className="btn small" onClick={update.cancel}>
              {texts.cancel}
            </button>
          </>
        ) : (
          phase !== 'starting' && (
            // Another button than the one that interrupts, which would get its focus.
            <button
              key="restart"
              ref={hands}
              type="button"
              className="btn small"
              onClick={update.restart}
            >
              {texts.restart}
            </button>
          )
        )
      }
    >
      <span className={phase === 'failed' ? 'failure' : undefined}>
        {confirming ? texts.confirm(running) : text}
      </span>
    </Line>
  )
}

type StoppedProps = Omit<ReturnType<typeof useStopped>, 'dialog'> & { cards: CardData[] }

function StoppedLine({ cards, why, until, resumeAll }: StoppedProps) {
  const texts = t.nextSideA.foot
  return (
    <Line
      handle="data-stopped"
      mark={<Mark kind="err" />}
      buttons={
        <button type="button" className="btn small" onClick={resumeAll}>
          {t.overview.stopped.resumeAll}
        </button>
      }
    >
      <span>{texts.stopped(cards.length, why)}</span>
      {until !== null && <span className="muted">{texts.stoppedUntil(fmtClock(until))}</span>}
    </Line>
  )
}

/** It can only be told: what mends it has to be run in a terminal. */
function ClamshellLine({ command }: { command: string }) {
  const { label, copy } = useClamshellCopy(command)
  return (
    <Line
      handle="data-clamshell"
      buttons={
        <button type="button" className="btn small" onClick={copy}>
          {label}
        </button>
      }
    >
      <span>{t.overview.clamshellWarning}</span>
    </Line>
  )
}
