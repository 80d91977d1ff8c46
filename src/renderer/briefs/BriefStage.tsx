import type { RunStage } from '../../shared/brief'
import { t } from '../../shared/i18n'
import { elapsedText } from '../motion/elapsed-text'
import { useElapsed } from '../motion/use-elapsed'

interface BriefStageProps {
  /** Read as "starting" while none is known. */
  stage: RunStage | null
  since: number | null
  /** Whether an answer is written, or the explainer itself. */
  answer?: boolean
}

/** How far the writer is, and for how long it has been at it. */
export function BriefStage({ stage, since, answer = false }: BriefStageProps) {
  const texts = t.chat.brief
  const seconds = useElapsed('', since)
  return (
    <>
      {answer && stage === 'writing' ? texts.answering : texts.stage[stage ?? 'starting']}{' '}
      <span className="figures">{elapsedText(seconds)}</span>
    </>
  )
}
